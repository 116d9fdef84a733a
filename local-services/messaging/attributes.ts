/*
 * Reads and changes the attributes of users and channels, all in memory. `serve` first checks the
 * name and the right to the channel, then reads at once or runs the change through the account's
 * `once`. A change is worked out on a new map that takes the old one's place only if nothing
 * refuses it, so a refusal leaves everything as it was. Users' attributes live on their `Account`,
 * those of channels in a map here that `hasRoomFor` keeps bounded.
 */
import {
  type Attribute,
  type AttributeLimits,
  AttributeOp,
  type AttributeReq,
  type AttributeRet,
  attributesFit,
  CHANNEL_ATTRIBUTES,
  encodePacket,
  RequestCode,
  RtmLimit,
  USER_ATTRIBUTES,
} from '../../src/wire/rtm';
import type { Account } from './account';
import type { ChannelWatcher } from './channels';
import type { Groups } from './groups';
import type { Logins } from './logins';
import { isName } from './names';
import { risingClock } from './rising-clock';

/** Channels that have attributes. With about 50 KB for each, this bounds the memory. */
const MAX_CHANNELS = 1000;

/** When there is no room, a channel gives way that is empty and hasn't changed for so long. */
const STALE_MS = 86_400_000;

/** By key. */
type Held = Map<string, Attribute>;

/** Small named texts of users and channels. Those of a class's channel are for its members alone. */
export class Attributes {
  /**
   * A channel without attributes has no entry: the change that leaves none deletes it.
   */
  private readonly channels = new Map<string, { held: Held; changedAt: number }>();
  private readonly stamp: () => bigint;

  constructor(
    private readonly now: () => number,
    private readonly logins: Logins,
    private readonly groups: Groups,
    private readonly watcher: ChannelWatcher,
  ) {
    this.stamp = risingClock(now);
  }

  serve(account: Account, request: AttributeReq): Partial<AttributeRet> {
    const { op, channel, id, seq } = request;
    if (channel && !isName(id)) return { code: RequestCode.malformed };
    if (channel && !(account.mayUse(id) && this.watcher.mayEnter(id, account.name)))
      return { code: RequestCode.notAMember };
    if (op === AttributeOp.KEYS || op === AttributeOp.GET) return this.read(request);
    // The copy on the slower socket must not undo what was changed since.
    const change = () => (channel ? this.changeChannel(account, request) : this.changeUser(account, request));
    // The key holds the client's number, so equal `seq` values of two clients don't collide. A
    // refusal is remembered like a success: the same `seq` gets the same code again.
    return { code: account.once(`attributes ${account.instance} ${seq}`, change) };
  }

  forget(channel: string): void {
    this.channels.delete(channel);
  }

  clear(): void {
    this.channels.clear();
  }

  private read({ op, channel, id, keys }: AttributeReq): Partial<AttributeRet> {
    // A channel without an entry reads as empty, while a user that isn't found is `notFound`.
    const held = channel ? this.ofChannel(id) : this.logins.find(id)?.attributes;
    if (!held) return { code: RequestCode.notFound };
    if (op === AttributeOp.KEYS) return { keys: [...held.keys()] };
    // The set drops keys that are asked for twice. A key that isn't held becomes an empty array,
    // which `flatMap` swallows.
    const found = [...new Set(keys)].flatMap((key) => held.get(key) ?? []);
    return channel ? { attributeMaps: found } : { attributeInfos: found };
  }

  /** Always the sender's own, whomever the request names. */
  private changeUser(account: Account, request: AttributeReq): number {
    const next = this.changed(account.attributes, account, request, USER_ATTRIBUTES);
    if (typeof next === 'number') return next;
    account.attributes = next;
    return RequestCode.ok;
  }

  private changeChannel(account: Account, request: AttributeReq): number {
    const { id: group, notify } = request;
    const held = this.changed(this.ofChannel(group), account, request, CHANNEL_ATTRIBUTES);
    if (typeof held === 'number') return held;
    // Emptying comes before the question of room, so it works even when the map is full.
    if (!held.size) this.channels.delete(group);
    else if (this.hasRoomFor(group)) this.channels.set(group, { held, changedAt: this.now() });
    else return RequestCode.failed;
    if (notify)
      this.groups.send(
        group,
        encodePacket('GroupAttributeAlt', { group, seq: this.stamp(), attributeMaps: [...held.values()] }),
      );
    return RequestCode.ok;
  }

  /** What there would be after the change, or the code that refuses it. */
  private changed(
    before: Held,
    { name }: Account,
    { op, attributes, keys }: AttributeReq,
    limits: AttributeLimits,
  ): Held | number {
    if (op === AttributeOp.CLEAR) return new Map();
    // SET begins with nothing, so keys that it doesn't name are lost. MERGE and DELETE begin with
    // a copy of what is held.
    const next: Held = new Map(op === AttributeOp.SET ? [] : before);
    if (op === AttributeOp.DELETE) {
      for (const key of keys) next.delete(key);
      return next;
    }
    const hasBadKey = attributes.some(({ key }) => !key || key.length > RtmLimit.attributeKeyLength);
    if (hasBadKey || (op !== AttributeOp.SET && op !== AttributeOp.MERGE)) return RequestCode.malformed;
    for (const { key, value } of attributes)
      next.set(key, { key, value, origin: name, ms: BigInt(this.now()) });
    // The whole result is measured, not just what came: a small MERGE can be refused because of
    // what is held already. Sizes are those of the values in UTF-8 bytes.
    const sizes = [...next.values()].map(({ value }) => Buffer.byteLength(value));
    return attributesFit(sizes, limits) ? next : RequestCode.overLimit;
  }

  private ofChannel(name: string): Held {
    return this.channels.get(name)?.held ?? new Map();
  }

  private hasRoomFor(name: string): boolean {
    if (this.channels.has(name) || this.channels.size < MAX_CHANNELS) return true;
    const since = this.now() - STALE_MS;
    // One sweep removes every stale channel, not just the first, so the next new ones find room,
    // too. A channel with members stays, however old its last change.
    for (const [other, { changedAt }] of this.channels)
      if (changedAt < since && !this.groups.members(other).length) this.channels.delete(other);
    return this.channels.size < MAX_CHANNELS;
  }
}
