import type { Account } from './account';

/** Up to so many, everybody hears of everything at once. */
const CROWD = 50;
const MAX_GATHERING_MS = 500;

/** How long news of who comes and goes is gathered for so many listeners. */
export const gatheringMs = (listeners: number): number =>
  listeners < CROWD ? 0 : Math.min(listeners, MAX_GATHERING_MS);

/** The notices of a crowded channel that go out together: who came and went, then the newest count alone. */
export class GatheredNotices {
  readonly notices: Uint8Array[] = [];
  /** Where the notices begin for those who have come meanwhile. */
  private readonly firsts = new Map<Account, number>();

  beginFor(newcomer: Account): void {
    this.firsts.set(newcomer, this.notices.length);
  }

  sendTo(members: Iterable<Account>, count: Uint8Array): void {
    const all = [...this.notices, count];
    for (const member of members) {
      const packets = all.slice(this.firsts.get(member) ?? 0);
      for (const socket of member.sockets.values()) socket.sendTogether(packets);
    }
  }
}
