import type { Host } from '../host';
import type { Channel } from './channel';
import type { Seat } from './seat';

/** Time to fetch a new token. */
const WARN_BEFORE_MS = 30_000;
/** The longest that a timer can wait; no class lasts as long. */
const LONGEST_MS = 2 ** 31 - 1;

/** Ms, as a timer can take them. */
export const timeLeft = (host: Host, expires: number): number => Math.min(expires - host.now(), LONGEST_MS);

/** Lets a user stay until `expires`. He is told before and at the end, while his page can still act on it. */
export function admit(channel: Channel, seat: Seat, expires: number): void {
  const left = timeLeft(channel.host, expires);
  seat.later('warn', Math.max(0, left - WARN_BEFORE_MS), () =>
    seat.line?.push('ON_TOKEN_PRIVILEGE_WILL_EXPIRE', {}),
  );
  seat.later('expire', left, () => {
    seat.line?.push('ON_TOKEN_PRIVILEGE_DID_EXPIRE', {});
    channel.leave(seat, 'TIMEOUT');
  });
}
