import type { Attendance } from './attendance';
import type { Channel } from './channel';

/** A page that leaves its class leaves the media by itself; this is for those that don't. */
const LEAVING_MS = 5_000;

/** Not for good: a page that was only cut off from messaging joins again when it is back in its class. */
export function releaseSeats(
  channel: Channel | undefined,
  uids: number[] | undefined,
  { isAbsent }: Attendance,
): void {
  if (!channel) return;
  for (const seat of uids?.flatMap((uid) => channel.seats.get(uid) ?? []) ?? channel.seats.values())
    seat.later('absence', LEAVING_MS, () => {
      if (!isAbsent(channel.name, seat.uid)) return;
      seat.line?.drop();
      channel.leave(seat, 'TIMEOUT');
    });
}
