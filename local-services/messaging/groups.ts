/*
 * Keeps who sits in which channel in memory and sends packets to the members. A seat is recorded
 * twice, in the group's member set and in the account's own seats, so entering and leaving must
 * change both. While gatheringMs gives no delay, notices go out at once; otherwise they pile up in
 * one GatheredNotices, which a timer sends together with the newest count.
 */
import { EnterCode, encodePacket, RtmLimit } from '../../src/wire/rtm';
import type { Costs } from '../limits/costs';
import type { Account } from './account';
import type { ChannelWatcher } from './channels';
import { GatheredNotices, gatheringMs } from './crowd';
import { risingClock } from './rising-clock';
import { ServiceLine } from './service-line';

interface Group {
  members: Set<Account>;
  line: ServiceLine;
  /** The newest, for whoever enters. */
  countNotice?: Uint8Array;
  gathered?: GatheredNotices;
}

/** Who sits in which channel. A channel exists as long as somebody does. */
export class Groups {
  private readonly groups = new Map<string, Group>();
  private readonly stamp: () => bigint;

  constructor(
    private readonly now: () => number,
    private readonly watcher: ChannelWatcher,
    private readonly costs: Costs,
  ) {
    this.stamp = risingClock(now);
  }

  /** Asked on both sockets and after every login: always answered, told to the others once. */
  enter(account: Account, name: string): number {
    if (!account.mayUse(name) || !this.watcher.mayEnter(name, account.name)) return EnterCode.notAMember;
    // Seats left behind by a replaced client have another instance and don't count towards the
    // limit. Neither does this channel, so somebody at the limit may still enter again where he
    // sits.
    const others = [...account.seats].filter(
      ([channel, instance]) => channel !== name && instance === account.instance,
    );
    if (others.length >= RtmLimit.joinedChannels) return EnterCode.tooManyChannels;
    const group: Group = this.groups.get(name) ?? { members: new Set(), line: new ServiceLine(name, false) };
    this.groups.set(name, group);
    // Set on a repeated entry too: a new client thereby takes over the seat of the one it
    // replaced, and the end of the grace time leaves it alone.
    account.seats.set(name, account.instance);
    account.lostSeats.delete(name);
    if (!group.members.has(account)) {
      // Before the newcomer is added, so that a notice sent at once doesn't reach him.
      this.notify('GroupEnterNotice', name, account);
      group.members.add(account);
      this.gathering(group)?.beginFor(account);
      this.tellCount(name, group, account);
    }
    this.watcher.entered(name, account.name);
    return EnterCode.ok;
  }

  leave(account: Account, name: string): void {
    if (!this.putOut(account, name)) return;
    this.notify('GroupLeaveNotice', name, account);
    this.watcher.left(name, account.name);
  }

  /** The others hear only the new count, the watcher nothing. */
  putOut(account: Account, name: string): boolean {
    const group = this.groups.get(name);
    if (group?.members.delete(account)) this.tellCount(name, group);
    if (group && !group.members.size) this.groups.delete(name);
    account.lostSeats.delete(name);
    // Tells `leave` whether there was a seat, so leaving twice gives one notice.
    return account.seats.delete(name);
  }

  putAllOut(name: string): void {
    for (const account of this.members(name)) account.seats.delete(name);
    // A timer of `gathering` may still hold this group. With the set emptied, it finds nobody to
    // send to.
    this.groups.get(name)?.members.clear();
    this.groups.delete(name);
  }

  /** Nothing for somebody who isn't in. */
  countNotice(account: Account, name: string): Uint8Array | undefined {
    return account.seats.has(name) ? this.groups.get(name)?.countNotice : undefined;
  }

  members(name: string): Account[] {
    return [...(this.groups.get(name)?.members ?? [])];
  }

  say(name: string, text: string): void {
    const group = this.groups.get(name);
    if (!group) return;
    this.costs.told(text.length, group.members.size);
    const packet = group.line.packet(text, this.now());
    for (const member of group.members) member.send(packet);
  }

  send(name: string, packet: Uint8Array, except?: Account): void {
    const members = this.groups.get(name)?.members ?? new Set();
    this.costs.sent(packet.length, members.size);
    for (const member of members) if (member !== except) member.send(packet);
  }

  clear(): void {
    this.groups.clear();
  }

  private notify(notice: 'GroupEnterNotice' | 'GroupLeaveNotice', group: string, { name }: Account): void {
    const packet = encodePacket(notice, { group, account: name, ms: this.stamp() });
    const gathered = this.gathering(this.groups.get(group));
    if (gathered) gathered.notices.push(packet);
    else this.send(group, packet);
  }

  /** None in a channel of few. */
  private gathering(group: Group | undefined): GatheredNotices | undefined {
    const ms = gatheringMs(group?.members.size ?? 0);
    // A gathering that has begun is used to its end, even if the channel has shrunk since.
    if (!group || group.gathered || !ms) return group?.gathered;
    const gathered = (group.gathered = new GatheredNotices());
    // Later notices don't restart the timer, so none waits longer than `ms`.
    setTimeout(() => {
      group.gathered = undefined;
      gathered.sendTo(group.members, group.countNotice!);
    }, ms).unref();
    return gathered;
  }

  private tellCount(name: string, group: Group, except?: Account): void {
    const notice = { group: name, memberCount: group.members.size, ms: this.stamp() };
    group.countNotice = encodePacket('GroupCountNotice', notice);
    // During a gathering the timer sends the count. `except` is the newcomer, who gets it after
    // the reply to his request.
    if (!this.gathering(group)) this.send(name, group.countNotice, except);
  }
}
