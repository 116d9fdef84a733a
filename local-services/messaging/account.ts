import { type Attribute, UserState } from '../../src/wire/rtm';
import type { Connection } from './connection';
import { ServiceLine } from './service-line';

/** Enough for what a client sends again on its second socket or after a lost acknowledgement. */
const REMEMBERED_MESSAGES = 1000;

/** Nobody has so many pages open. */
const REMEMBERED_CLIENTS = 1000;

/** One user of messaging. One client at a time, on up to two sockets. */
export class Account {
  /** The client that is logged in: a number that it drew at its login. */
  instance = '';
  /** Clients that were replaced by a newer one; they stay out, or two tabs would fight for ever. */
  readonly dropped = new Set<string>();
  /** By slot number. */
  readonly sockets = new Map<number, Connection>();
  /** The channels it sits in, each with the client that entered it. */
  readonly seats = new Map<string, string>();
  /** Channels that the present client lost with its connection, until it has entered them again. */
  readonly lostSeats = new Set<string>();
  /** Runs while sockets are gone or seats belong to a replaced client. */
  grace: NodeJS.Timeout | undefined;
  /** Ms. */
  tokenExpires = Infinity;
  /** The one channel that its token is for. */
  onlyChannel: string | undefined;
  lastSeen = 0;
  /** As its followers were last told, and since when. */
  presence: { state: UserState; since: number } = { state: UserState.offline, since: 0 };
  /** By key. They outlive a logout, as long as the account is remembered. */
  attributes = new Map<string, Attribute>();
  readonly line: ServiceLine;
  private readonly handled = new Map<string, number>();

  constructor(readonly name: string) {
    this.line = new ServiceLine(name, true);
  }

  /** The client that is logged in gives way to another. */
  replace(instance: string): void {
    if (this.instance) this.dropped.add(this.instance);
    if (this.dropped.size > REMEMBERED_CLIENTS) this.dropped.delete(this.dropped.values().next().value!);
    this.instance = instance;
  }

  mayUse(channel: string): boolean {
    return (this.onlyChannel ?? channel) === channel;
  }

  /** Undefined when another socket or another client has taken its place. */
  slotOf(connection: Connection): number | undefined {
    return [...this.sockets].find(([, socket]) => socket === connection)?.[0];
  }

  /** Whether any socket took it: one that is closing doesn't. */
  send(bytes: Uint8Array): boolean {
    return [...this.sockets.values()].map((socket) => socket.sendBytes(bytes)).includes(true);
  }

  /** Runs `deliver` once for each message or change, and gives the same answer to its repetitions. */
  once(message: string, deliver: () => number): number {
    const known = this.handled.get(message);
    if (known !== undefined) return known;
    const code = deliver();
    this.handled.set(message, code);
    if (this.handled.size > REMEMBERED_MESSAGES) this.handled.delete(this.handled.keys().next().value!);
    return code;
  }
}
