import type { Person } from './browser';

/** Runs in the page. */
function stallAfterRequest({ type, ms }: { type: string; ms: number }): void {
  const { prototype } = WebSocket;
  const send = Reflect.get(prototype, 'send');
  prototype.send = function (frame) {
    send.call(this, frame);
    if (typeof frame !== 'string' || !frame.includes(`"_type":"${type}"`)) return;
    prototype.send = send;
    for (const end = Date.now() + ms; Date.now() < end;);
  };
}

/** A slow computer, whose page does nothing at all for `ms` after its first request of that type. */
export async function starve({ context, page }: Person, type: string, ms: number): Promise<void> {
  await page.evaluate(stallAfterRequest, { type, ms });
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 6 });
}
