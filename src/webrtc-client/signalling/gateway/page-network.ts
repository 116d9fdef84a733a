/** What the page says about its network. Without a page: always online. */
export const isOffline = (): boolean => globalThis.navigator?.onLine === false;

/** Gives the function that ends the listening. */
export function onNetwork(event: 'online' | 'offline', listener: () => void): () => void {
  const page = globalThis as Partial<Pick<Window, 'addEventListener' | 'removeEventListener'>>;
  page.addEventListener?.(event, listener);
  return () => page.removeEventListener?.(event, listener);
}
