/*
 * Carries out the attribute operations of a client and remembers enough of the results to check
 * later merges before sending them. For the local user it keeps the confirmed record, for channels
 * only the sizes of the values. Each operation goes through `request`, which needs a connected
 * login and hands a fresh AttributeRequests to the given function. What is remembered changes only
 * after the answer, so a failed request leaves it as it was.
 */
import { type AttributeRet, CHANNEL_ATTRIBUTES, USER_ATTRIBUTES } from '../../wire/rtm';
import { AttributeOperationError } from '../foundation/error-codes';
import { RtmError } from '../foundation/errors';
import { isValidId } from '../foundation/ids';
import { type ChannelAttributes, readChannelAttributes } from '../session/channel-attributes';
import type { CurrentLogin } from '../session/current-login';
import {
  checkAttributes,
  checkKeys,
  invalidArgument,
  type SizeMap,
  sizeOf,
  sizesOf,
} from './attribute-check';
import { type AttributeRecord, AttributeRequests, type ChangeOptions } from './attribute-requests';
import { ChannelSizes } from './channel-sizes';

const MAX_USER_KEYS_READ = 512;

/**
 * May make several requests in a row; the answer it returns is the one that counts.
 */
type Ask = (requests: AttributeRequests) => Promise<AttributeRet>;

/** Small named texts that the service keeps for a user or a channel. What is known of them outlives a login. */
export class Attributes {
  /** The local user's, as last confirmed. */
  private attributes: AttributeRecord = {};
  /**
   * Sizes are all that `checkAttributes` needs. A channel that isn't in here is one of which
   * nothing is known, and a merge into it is checked by its own attributes alone.
   */
  private readonly channelAttributesCacheLru = new ChannelSizes();

  constructor(private readonly login: CurrentLogin) {}

  async setLocalUserAttributes(given: AttributeRecord): Promise<void> {
    // Comes before `request`, so a bad record is refused with its own code even when nobody is
    // logged in.
    const record = checkAttributes(given, USER_ATTRIBUTES);
    await this.request((requests) => requests.requestSetLocalUserAttributes(record));
    this.attributes = record;
  }

  async addOrUpdateLocalUserAttributes(given: AttributeRecord): Promise<void> {
    const record = checkAttributes(given, USER_ATTRIBUTES, sizesOf(this.attributes));
    await this.request((requests) => requests.requestAddOrUpdateLocalUserAttributes(record));
    // Over what is confirmed now: another change may have come back in the meantime.
    this.attributes = { ...this.attributes, ...record };
  }

  async deleteLocalUserAttributesByKeys(given: string[]): Promise<void> {
    // Without a maximum, any non-empty string may be deleted here.
    const keys = checkKeys(given, Infinity);
    await this.request((requests) => requests.requestDeleteLocalUserAttributesByKeys(keys));
    // Works on the record as it is after the answer, not as it was at the call. A key that it
    // doesn't have is passed over.
    for (const key of keys) delete this.attributes[key];
  }

  async clearLocalUserAttributes(): Promise<void> {
    await this.request((requests) => requests.requestClearLocalUserAttributes());
    this.attributes = {};
  }

  async getUserAttributes(userId: string): Promise<AttributeRecord> {
    checkUser(userId);
    // Two requests over the same line: first the names, then the values of the first 512 of them.
    // Of 600 attributes the last 88 would be left out of the result.
    const answer = await this.request(async (requests) => {
      const { keys } = await requests.requestGetUserAttributeKeys(userId);
      return requests.requestGetUserAttributesByKeys(userId, keys.slice(0, MAX_USER_KEYS_READ));
    });
    return readUserAttributes(answer);
  }

  async getUserAttributesByKeys(userId: string, keys: string[]): Promise<AttributeRecord> {
    // The arguments are checked inside the function, that is, after the login. Logged out, even a
    // bad argument gives the code for a missing login.
    const ask: Ask = (requests) =>
      requests.requestGetUserAttributesByKeys(checkUser(userId), checkKeys(keys));
    return readUserAttributes(await this.request(ask));
  }

  async setChannelAttributes(
    channelId: string,
    given: AttributeRecord,
    options?: ChangeOptions,
  ): Promise<void> {
    const record = checkAttributes(given, CHANNEL_ATTRIBUTES);
    await this.request((requests) => requests.requestSetChannelAttributes(channelId, record, options));
    this.channelAttributesCacheLru.set(channelId, sizesOf(record));
  }

  async addOrUpdateChannelAttributes(
    channelId: string,
    given: AttributeRecord,
    options?: ChangeOptions,
  ): Promise<void> {
    // For a channel that isn't cached, `get` gives undefined, and the parameter's default of {}
    // takes over.
    const record = checkAttributes(given, CHANNEL_ATTRIBUTES, this.channelAttributesCacheLru.get(channelId));
    await this.request((requests) =>
      requests.requestAddOrUpdateChannelAttributes(channelId, record, options),
    );
    this.channelAttributesCacheLru.merge(channelId, sizesOf(record));
  }

  async deleteChannelAttributesByKeys(
    channelId: string,
    given: string[],
    options?: ChangeOptions,
  ): Promise<void> {
    const keys = checkKeys(given);
    if (!isValidId(channelId)) throw invalidArgument();
    await this.request((requests) => requests.requestDeleteChannelAttributesByKeys(channelId, keys, options));
    // `get` hands out the cached object itself, so the deletions below change the cache. For an
    // unknown channel they go to an empty object that is then dropped.
    const sizes = this.channelAttributesCacheLru.get(channelId) ?? {};
    for (const key of keys) delete sizes[key];
  }

  async clearChannelAttributes(channelId: string, options?: ChangeOptions): Promise<void> {
    await this.request((requests) => requests.requestClearChannelAttributes(channelId, options));
    this.channelAttributesCacheLru.delete(channelId);
  }

  async getChannelAttributes(channelId: string): Promise<ChannelAttributes> {
    checkChannel(channelId);
    const { attributeMaps } = await this.request(async (requests) => {
      const { keys } = await requests.requestGetChannelAttributesKeys(channelId);
      return requests.requestGetChannelAttributesByKeys(channelId, keys);
    });
    const read = readChannelAttributes(attributeMaps);
    // A full read replaces what was known, so keys that are gone no longer count towards the
    // limit.
    this.channelAttributesCacheLru.set(channelId, sizesRead(read));
    return read;
  }

  async getChannelAttributesByKeys(channelId: string, keys: string[]): Promise<ChannelAttributes> {
    const ask: Ask = (requests) =>
      requests.requestGetChannelAttributesByKeys(checkChannel(channelId), checkKeys(keys));
    const read = readChannelAttributes((await this.request(ask)).attributeMaps);
    // Only some keys were asked for, so their sizes are laid over the others instead of replacing
    // them.
    this.channelAttributesCacheLru.merge(channelId, sizesRead(read));
    return read;
  }

  private async request(ask: Ask): Promise<AttributeRet> {
    const { line } = this.login.requireConnected(
      AttributeOperationError.ATTRIBUTE_OPERATION_ERR_USER_NOT_LOGGED_IN,
    );
    try {
      // The `await` is needed: without it a rejected promise would leave the method past the
      // catch.
      return await ask(new AttributeRequests(line));
    } catch (error) {
      // Whatever is not an RtmError is passed on as an invalid argument, with the original error
      // attached.
      throw error instanceof RtmError ? error : invalidArgument(undefined, error);
    }
  }
}

function checkUser(userId: string): string {
  if (!isValidId(userId)) throw invalidArgument('Not a valid user ID');
  return userId;
}

function checkChannel(channelId: string): string {
  if (!isValidId(channelId)) throw invalidArgument('Not a valid channel ID');
  return channelId;
}

/**
 * `fromEntries` defines each key as a property of its own, so an attribute named `__proto__`
 * survives as well.
 */
const readUserAttributes = ({ attributeInfos }: AttributeRet): AttributeRecord =>
  Object.fromEntries(attributeInfos.map(({ key, value }) => [key, value]));

const sizesRead = (read: ChannelAttributes): SizeMap =>
  Object.fromEntries(Object.entries(read).map(([key, { value }]) => [key, sizeOf(value)]));
