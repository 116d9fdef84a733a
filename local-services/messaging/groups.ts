import { EnterCode, encodePacket } from '../../src/wire/rtm';
import type { Account } from './account';
import type { ChannelWatcher } from './channels';
import { ServiceLine } from './service-line';

interface Group {
  members: Set<Account>;
  line: ServiceLine;
}

/** Who sits in which channel. A channel exists as long as somebody does. */
export class Groups {
  private readonly groups = new Map<string, Group>();

  constructor(
    private readonly now: () => number,
    private readonly watcher: ChannelWatcher,
  ) {}

  /** Asked on both sockets and after every login: always answered, told to the others once. */
  enter(account: Account, name: string): number {
    if (!this.watcher.mayEnter(name, account.name)) return EnterCode.notAMember;
    const group = this.groups.get(name) ?? { members: new Set(), line: new ServiceLine(name, false) };
    this.groups.set(name, group);
    account.seats.set(name, account.instance);
    if (!group.members.has(account)) {
      this.notify('GroupEnterNotice', name, account);
      group.members.add(account);
    }
    this.watcher.entered(name, account.name);
    return EnterCode.ok;
  }

  leave(account: Account, name: string): void {
    if (!this.putOut(account, name)) return;
    this.notify('GroupLeaveNotice', name, account);
    this.watcher.left(name, account.name);
  }

  /** Without a word to the others or the watcher. */
  putOut(account: Account, name: string): boolean {
    const group = this.groups.get(name);
    group?.members.delete(account);
    if (group && !group.members.size) this.groups.delete(name);
    return account.seats.delete(name);
  }

  members(name: string): Account[] {
    return [...(this.groups.get(name)?.members ?? [])];
  }

  say(name: string, text: string): void {
    const group = this.groups.get(name);
    if (group) this.send(name, group.line.packet(text, this.now()));
  }

  send(name: string, packet: Uint8Array, except?: Account): void {
    for (const member of this.groups.get(name)?.members ?? []) if (member !== except) member.send(packet);
  }

  clear(): void {
    this.groups.clear();
  }

  private notify(notice: 'GroupEnterNotice' | 'GroupLeaveNotice', group: string, { name }: Account): void {
    this.send(group, encodePacket(notice, { group, account: name, ms: BigInt(this.now()) }));
  }
}
