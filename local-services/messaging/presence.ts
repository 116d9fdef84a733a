/*
 * Keeps the state of accounts and tells those who follow a name when it changes. Logins calls
 * `set` on login, logout and loss of the last socket; whoever is no longer online loses the list
 * of names it follows. `know` limits what an asker learns, both when asking and when following.
 */
import {
  encodePacket,
  RequestCode,
  RtmLimit,
  UserState,
  type UserStatusRet,
  type UserSubscribeRet,
} from '../../src/wire/rtm';
import type { Costs } from '../limits/costs';
import type { Account } from './account';
import { isName } from './names';
import { risingClock } from './rising-clock';

type Know = (name: string) => boolean;

/** Who is online, and who wants to hear of it. */
export class Presence {
  /** The names that each follows. A client asks anew whenever it is connected again. */
  private readonly followers = new Map<Account, Set<string>>();
  private readonly stamp: () => bigint;

  constructor(
    private readonly now: () => number,
    private readonly find: (name: string) => Account | undefined,
    private readonly costs: Costs,
  ) {
    this.stamp = risingClock(now);
  }

  set(account: Account, state: UserState): void {
    // The second socket of a client changes nothing: `since` keeps the earlier time and nobody is
    // told twice.
    if (account.presence.state === state) return;
    account.presence = { state, since: this.now() };
    // Before the followers are collected, so an account that follows itself isn't told of its own
    // going.
    if (state !== UserState.online) this.unfollowAll(account);
    const notice = encodePacket('UserNotice', { account: account.name, state, seq: this.stamp() });
    const told = [...this.followers].filter(([, names]) => names.has(account.name));
    this.costs.sent(notice.length, told.length);
    for (const [follower] of told) follower.send(notice);
  }

  /** Only somebody whom a message would reach now has a time, and whom the asker may `know` of. */
  statuses(names: string[], know: Know): Partial<UserStatusRet> {
    if (names.length > RtmLimit.followedPeers) return { code: RequestCode.overLimit };
    const userInfos = names.map((account) => {
      const presence = know(account) ? this.find(account)?.presence : undefined;
      // Unknown, barred and offline names all get 0, so the answer doesn't show which it was.
      return { account, ts: BigInt(presence?.state === UserState.online ? presence.since : 0) };
    });
    return { userInfos };
  }

  follow(account: Account, names: string[], know: Know): Partial<UserSubscribeRet> {
    if (names.length > RtmLimit.followedPeers) return { code: RequestCode.overLimit };
    const good = new Set(names.filter((name) => isName(name) && know(name)));
    const followed = new Set([...(this.followers.get(account) ?? []), ...good]);
    // Counted with the names followed before, duplicates once, and checked before storing: a
    // refused request leaves the old list as it was.
    if (followed.size > RtmLimit.followedPeers) return { code: RequestCode.overLimit };
    this.followers.set(account, followed);
    // Bad names don't spoil the request. The good ones are followed, and each other name gets its
    // own code.
    return {
      errors: names
        .filter((name) => !good.has(name))
        .map((name) => ({
          account: name,
          code: isName(name) ? RequestCode.notAMember : RequestCode.malformed,
        })),
    };
  }

  unfollow(account: Account, names: string[]): void {
    for (const name of names) this.followers.get(account)?.delete(name);
  }

  unfollowAll(account: Account): void {
    this.followers.delete(account);
  }

  clear(): void {
    this.followers.clear();
  }
}
