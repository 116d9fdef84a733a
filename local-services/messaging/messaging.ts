/*
 * Connects sockets with accounts and hands each packet to the part that answers it. A new socket
 * is kept with null until its login is accepted, then with its account, and `receive` decides by
 * this between login, refusal and service. Entering, leaving, messages, pings and logging out are
 * handled here, the rest by Requests. The other way round, the service speaks to clients through
 * `toChannel` and `toUser`. The watcher says which channels belong to a class and whom they admit.
 */
import type { WebSocket } from 'ws';
import {
  AckCode,
  LoginCode,
  UserState,
  encodePacket,
  type Message,
  type RtmPacket,
  type UserLogin,
} from '../../src/wire/rtm';
import type { DropTarget } from '../control';
import type { Host } from '../host';
import type { Claims } from '../tokens';
import type { Account } from './account';
import { Attributes } from './attributes';
import type { Channels, ChannelWatcher } from './channels';
import { CloseCode, Connection } from './connection';
import { FileIndex } from './files/file-index';
import { FileStore } from './files/file-store';
import { Groups } from './groups';
import { Logins } from './logins';
import { Presence } from './presence';
import { Requests } from './requests';

/** Accounts, channels and messages. What a channel stands for is the watcher's business. */
export class Messaging implements Channels {
  readonly files: FileStore;
  private readonly requests: Requests;
  private readonly attributes: Attributes;
  private readonly presence: Presence;
  private readonly groups: Groups;
  private readonly logins: Logins;
  /**
   * Entries go only when the socket's close callback runs, so `state` also counts sockets that are
   * still closing.
   */
  private readonly connections = new Map<Connection, Account | null>();
  /** User to the time until which a test keeps it out. */
  private readonly heldOut = new Map<string, number>();

  constructor(
    private readonly host: Host,
    private readonly watcher: ChannelWatcher,
  ) {
    this.groups = new Groups(host.now, watcher, host.costs);
    // Presence and Logins need each other. The lookup is a function because `logins` is set only
    // on the next line; it must not be called before that.
    this.presence = new Presence(host.now, (name) => this.logins.find(name), host.costs);
    this.logins = new Logins(host, this.groups, this.presence, watcher);
    this.attributes = new Attributes(host.now, this.logins, this.groups, watcher);
    this.files = new FileStore(host);
    const { groups, presence, attributes } = this;
    this.requests = new Requests(
      host.control,
      watcher,
      groups,
      presence,
      attributes,
      new FileIndex(host, this.files),
    );
  }

  accept(socket: WebSocket): void {
    // The type is written out because the callbacks mention `connection` inside its own
    // initializer, where TypeScript can't infer it.
    const connection: Connection = new Connection(
      socket,
      this.host.control,
      (packet) => this.receive(connection, packet),
      () => {
        const account = this.connections.get(connection);
        this.connections.delete(connection);
        // After a logout or a replacement the account has already let go of this socket. `lose`
        // then finds no slot and starts no grace time.
        if (account) this.logins.lose(account, connection);
      },
    );
    this.connections.set(connection, null);
  }

  toChannel(name: string, text: string): void {
    this.groups.say(name, text);
  }

  toUser(user: string, text: string): void {
    const account = this.logins.find(user);
    if (!account) return;
    this.host.costs.toldOne(user, text.length);
    account.send(account.line.packet(text, this.host.now()));
  }

  putOut(channel: string, user: string): void {
    const account = this.logins.find(user);
    if (account) this.groups.putOut(account, channel);
  }

  holds(channel: string, user: string): boolean {
    const account = this.logins.find(user);
    // The socket check also covers an unknown user, for whom both sides of the comparison would be
    // undefined and thus equal. A seat of a replaced client has the old instance and doesn't
    // count.
    return Boolean(account?.sockets.size) && account?.seats.get(channel) === account?.instance;
  }

  clear(channel: string): void {
    // Goes without leave notices, and the watcher isn't told either.
    this.groups.putAllOut(channel);
    this.attributes.forget(channel);
  }

  /** Whose ticket it is, as long as its client is the one that is logged in. */
  holderOf(ticket: unknown, instance: unknown): string | null {
    const opened = this.host.tokens.open('ticket', ticket);
    // Compared strictly with the claim, which is a string: an instance sent as the number 7
    // doesn't match '7'.
    if ('error' in opened || opened.claims.instance !== instance) return null;
    const account = this.logins.find(opened.claims.user ?? '');
    // An unreachable client still counts, so a short loss of the line doesn't make its ticket
    // useless.
    const isIn = account && account.instance === instance && account.presence.state !== UserState.offline;
    return isIn ? account.name : null;
  }

  /** The client asks for a new ticket. False when the token would keep it out of a channel where it is. */
  renewed(
    user: string,
    instance: string,
    { claims, expires }: { claims: Claims['rtm']; expires: number },
  ): boolean {
    const account = this.logins.find(user);
    // An unknown user or another instance has no seats here that the token could cost it.
    if (account?.instance !== instance) return true;
    // Lost seats count too, as the client may come back for them.
    const channels = [...account.seats.keys(), ...account.lostSeats];
    // A token without a room fits every channel. With the room `other` and a seat in `renewal` the
    // answer is false, and the old expiry stays.
    if (channels.some((channel) => channel !== (claims.room ?? channel))) return false;
    account.tokenExpires = expires;
    return true;
  }

  /** For tests. */
  drop({ room, user, hold }: DropTarget): void {
    for (const account of this.groups.members(room)) {
      if (user !== undefined && account.name !== user) continue;
      // `login` asks whether this time is later than now, so a hold of 0 closes the sockets but
      // lets the user return at once.
      this.heldOut.set(account.name, this.host.now() + hold);
      for (const socket of account.sockets.values()) socket.close(CloseCode.restart, 'dropped');
    }
  }

  /** For tests: what is still held. */
  state(room?: string): object {
    // A timer counts while `grace` is set, which is why logging out and the end of the grace time
    // both reset it to undefined. Without a room there is no `members` key at all.
    return {
      sockets: this.connections.size,
      timers: this.logins.all().filter(({ grace }) => grace !== undefined).length,
      ...(room !== undefined && { members: this.groups.members(room).map(({ name }) => name) }),
    };
  }

  close(): void {
    // Comes before the sockets are closed: their callbacks call `lose`, which would otherwise
    // start new grace timers in a service that is stopping.
    this.logins.clear();
    this.groups.clear();
    this.presence.clear();
    this.attributes.clear();
    this.heldOut.clear();
    for (const connection of this.connections.keys())
      connection.close(CloseCode.restart, 'the service stops');
  }

  private receive(connection: Connection, packet: RtmPacket): void {
    const account = this.connections.get(connection);
    this.host.control.note('rtm', { user: account?.name, name: packet.name, body: plain(packet.body) });
    if (!account && packet.name === 'UserLogin') this.login(connection, packet.body);
    else if (!account) connection.close(CloseCode.refused, 'log in first');
    // A replaced client's last packets may still be on their way.
    else if (account.slotOf(connection) !== undefined) this.serve(connection, account, packet);
  }

  private login(connection: Connection, asked: UserLogin): void {
    // Closes without a `UserLoginRet`, unlike a login that fails the check.
    if ((this.heldOut.get(asked.account) ?? 0) > this.host.now())
      return connection.close(CloseCode.restart, 'held out');
    const ms = BigInt(this.host.now());
    const code = this.logins.check(asked);
    if (code !== LoginCode.ok) {
      connection.send('UserLoginRet', { code, ms });
      return connection.close(CloseCode.refused, 'not logged in');
    }
    connection.answer('UserLogin', 'UserLoginRet', { ms }, () => {
      // The account has to be stored before the next packet of this socket is handled, or
      // `receive` would close it as not logged in.
      this.connections.set(connection, this.logins.login(connection, asked));
      return { code };
    });
  }

  private serve(connection: Connection, account: Account, packet: RtmPacket): void {
    switch (packet.name) {
      case 'Ping':
        connection.answer('Ping', 'Pong', {}, () => ({ ms: BigInt(this.host.now()) }));
        // No timer watches the expiry. A client learns of it with its next ping or pong.
        return this.tellExpiry(connection, account);
      case 'Pong':
        return this.tellExpiry(connection, account);
      case 'GroupEnter': {
        const { account: channel, seq } = packet.body;
        const enter = () => ({ code: this.groups.enter(account, channel) });
        connection.answer('GroupEnter', 'GroupReply', { seq }, enter);
        // After the reply: before it the client doesn't listen.
        const count = this.groups.countNotice(account, channel);
        if (count) connection.sendBytes(count);
        return;
      }
      case 'GroupLeave':
        return this.groups.leave(account, packet.body.account);
      case 'Message': {
        const { dialogue, sequence, instance } = packet.body;
        // A message sent again has the same three numbers and is acknowledged without being
        // relayed twice. The spaces keep numbers apart: `1 11 7` and `11 1 7` would otherwise both
        // be `1117`.
        const id = `${dialogue} ${sequence} ${instance}`;
        const relay = () => ({ code: account.once(id, () => this.relay(account, packet.body)) });
        return connection.answer('Message', 'Ack', { dialogue, sequence, instance }, relay);
      }
      case 'UserQuit':
        return this.logins.quit(account);
      default:
        return this.requests.serve(connection, account, packet);
    }
  }

  private tellExpiry(connection: Connection, account: Account): void {
    if (this.host.now() <= account.tokenExpires) return;
    // Marks the account as told, so of its two sockets only the first to ask hears it. `renewed`
    // sets a real time again.
    account.tokenExpires = Infinity;
    connection.send('TokenExpired', {});
  }

  /** Somebody who sits in a class hears only from those who are in it with him. */
  private mayWrite(from: Account, { seats }: Account): boolean {
    const classes = [...seats.keys()].filter((channel) => this.watcher.owns(channel));
    // A sender whose ticket names a channel is bound to that one, even if the receiver sits in no
    // class. Anybody else needs one of the receiver's classes that admits him.
    const common = from.onlyChannel === undefined ? classes : [from.onlyChannel];
    if (!common.length) return true;
    return common.some((channel) => seats.has(channel) && this.watcher.mayEnter(channel, from.name));
  }

  /** A room's members take what comes on its channel for the service's word: nobody else speaks there. */
  private relay(from: Account, message: Message): number {
    const { dst, toPeer } = message;
    // `src` and `ms` come after the spread and so replace whatever the client wrote there.
    const packet = encodePacket('Message', { ...message, src: from.name, ms: BigInt(this.host.now()) });
    if (toPeer) {
      const peer = this.logins.find(dst);
      // A stranger to the receiver's class gets the same code as for a user who doesn't exist, and
      // can't tell the two apart.
      if (!peer || !this.mayWrite(from, peer)) return AckCode.peerOffline;
      this.host.costs.sent(packet.length, 1);
      return peer.send(packet) ? AckCode.delivered : AckCode.peerOffline;
    }
    // Even a member is refused on a class channel. Elsewhere the sender must have a seat himself.
    if (this.watcher.owns(dst) || !from.seats.has(dst)) return AckCode.peerOffline;
    this.groups.send(dst, packet, from);
    return AckCode.delivered;
  }
}

/** JSON knows no 64-bit numbers and no bytes. */
const plain = (body: object): object =>
  Object.fromEntries(
    Object.entries(body).map(([key, value]: [string, unknown]) => {
      if (typeof value === 'bigint') return [key, String(value)];
      if (Array.isArray(value))
        return [key, value.map((item: unknown) => (item instanceof Object ? plain(item) : item))];
      // Array.isArray is false for a Uint8Array, so bytes get this far and are noted by their
      // length, not their content.
      return [key, value instanceof Uint8Array ? `${value.length} bytes` : value];
    }),
  );
