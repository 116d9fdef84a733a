import { DropCode, LoginCode, type UserLogin, UserState } from '../../src/wire/rtm';
import type { Host } from '../host';
import { Account } from './account';
import type { ChannelWatcher } from './channels';
import { CloseCode, type Connection } from './connection';
import type { Groups } from './groups';
import type { Presence } from './presence';

/** Each client has two sockets, one for each slot. */
const SLOTS = 2;

/** After a day no token of the account is good any more, so it can be forgotten. */
const FORGET_MS = 86_400_000;

/** Which client of which user is logged in, and what happens to its channels when it is not. */
export class Logins {
  private readonly accounts = new Map<string, Account>();

  constructor(
    private readonly host: Host,
    private readonly groups: Groups,
    private readonly presence: Presence,
    private readonly watcher: ChannelWatcher,
  ) {}

  find(name: string): Account | undefined {
    return this.accounts.get(name);
  }

  all(): Account[] {
    return [...this.accounts.values()];
  }

  /** A code of `UserLoginRet`. */
  check({ account, appId, ticket, env, instance }: UserLogin): number {
    const opened = this.host.tokens.open('ticket', ticket);
    if ('error' in opened || appId !== this.host.settings.appId || env >= SLOTS) return LoginCode.badTicket;
    const { claims } = opened;
    if (claims.user !== account || claims.instance !== String(instance)) return LoginCode.badTicket;
    const isDropped = this.accounts.get(account)?.dropped.has(claims.instance);
    return isDropped ? LoginCode.instanceDropped : LoginCode.ok;
  }

  /** After a successful check. */
  login(connection: Connection, { account: name, env: slot, instance, ticket }: UserLogin): Account {
    const account = this.accountOf(name);
    const opened = this.host.tokens.open('ticket', ticket);
    account.onlyChannel = 'claims' in opened ? opened.claims.channel : undefined;
    connection.trust(this.host.costs.payerNamed(name));
    if (account.instance !== String(instance)) {
      this.replaceClient(account, String(instance));
      // A ticket lives as long as the token that it was given for.
      account.tokenExpires = 'expires' in opened ? opened.expires : 0;
    }
    account.sockets.get(slot)?.close(CloseCode.normal, 'the slot was taken over');
    account.sockets.set(slot, connection);
    this.presence.set(account, UserState.online);
    for (const channel of account.lostSeats) this.watcher.returned(channel, name);
    return account;
  }

  /** The user logged out. */
  quit(account: Account): void {
    for (const channel of account.seats.keys()) this.groups.leave(account, channel);
    clearTimeout(account.grace);
    account.grace = undefined;
    for (const socket of account.sockets.values()) socket.close(CloseCode.normal, 'logged out');
    account.sockets.clear();
    account.lastSeen = this.host.now();
    this.presence.set(account, UserState.offline);
  }

  /** One of its sockets closed. */
  lose(account: Account, connection: Connection): void {
    const slot = account.slotOf(connection);
    if (slot === undefined) return;
    account.sockets.delete(slot);
    account.lastSeen = this.host.now();
    if (account.sockets.size) return;
    this.presence.set(account, UserState.unreachable);
    this.startGrace(account);
  }

  clear(): void {
    for (const account of this.accounts.values()) {
      clearTimeout(account.grace);
      // Its sockets close a moment later and must find nothing to wait for.
      account.seats.clear();
      account.sockets.clear();
    }
    this.accounts.clear();
  }

  private accountOf(name: string): Account {
    const known = this.accounts.get(name);
    if (known) return known;
    this.forgetOld();
    const account = new Account(name);
    this.accounts.set(name, account);
    return account;
  }

  /** The same user logged in elsewhere: the old client is out, its channels wait for the new one. */
  private replaceClient(account: Account, instance: string): void {
    account.replace(instance);
    account.lostSeats.clear();
    this.presence.unfollowAll(account);
    for (const socket of account.sockets.values()) {
      socket.send('UserDrop', { code: DropCode.remoteLogin });
      socket.close(CloseCode.normal, 'logged in elsewhere');
    }
    account.sockets.clear();
    if (account.seats.size) this.startGrace(account);
  }

  private startGrace(account: Account): void {
    clearTimeout(account.grace);
    account.grace = setTimeout(() => this.endGrace(account), this.host.settings.graceSeconds * 1000);
  }

  /** Seats that nobody came back for are given up: those of a lost client, and of a replaced one. */
  private endGrace(account: Account): void {
    account.grace = undefined;
    for (const [channel, instance] of account.seats) {
      const isOwn = instance === account.instance;
      if (isOwn && account.sockets.size) continue;
      this.groups.leave(account, channel);
      if (isOwn) account.lostSeats.add(channel);
    }
    if (!account.sockets.size) this.presence.set(account, UserState.offline);
  }

  private forgetOld(): void {
    const since = this.host.now() - FORGET_MS;
    for (const [name, { sockets, seats, lastSeen }] of this.accounts)
      if (!sockets.size && !seats.size && lastSeen < since) this.accounts.delete(name);
  }
}
