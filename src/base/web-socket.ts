// In a variable, so that the page's bundle doesn't carry it.
const NODE_SOCKETS = 'ws';

/** Pages have sockets of their own; Node 20 has none, there a package gives the same class. */
export async function webSocketClass(): Promise<typeof WebSocket> {
  if (globalThis.WebSocket) return globalThis.WebSocket;
  const node = (await import(/* @vite-ignore */ NODE_SOCKETS)) as typeof import('ws');
  return node.WebSocket as unknown as typeof WebSocket;
}
