/*
 * Turns each attribute operation into one "AttributeReq" packet and gives back the promise of its
 * "AttributeRet". The request methods only put together the fields that their operation needs; all
 * of them end in `ask`, which adds the names of the packets and the shared table of error codes.
 * Nothing is checked or remembered here, so arguments have to be checked before they arrive.
 */
import { AttributeOp, type AttributeReq, type AttributeRet, RequestCode } from '../../wire/rtm';
import { AttributeOperationError } from '../foundation/error-codes';
import type { Line } from '../session/line';

export type AttributeRecord = Record<string, string>;

export interface ChangeOptions {
  /** The channel's members get "AttributesUpdated". */
  enableNotificationToChannelMembers?: boolean;
}

/**
 * One table for all operations, on a user as on a channel, so a failure has the same code
 * whichever method asked.
 */
const CODES = {
  rejected: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_FAILURE,
  timeout: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_TIMEOUT,
  byServerCode: {
    [RequestCode.malformed]: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_INVALID_ARGUMENT,
    [RequestCode.overLimit]: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_SIZE_OVERFLOW,
    [RequestCode.notFound]: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_USER_NOT_FOUND,
  },
};

/**
 * The list follows the order of Object.entries: keys that look like whole numbers first, in
 * ascending order, then the others as they were inserted.
 */
const listOf = (record: AttributeRecord) =>
  Object.entries(record).map(([key, value]) => ({ key, value, ms: 0n, origin: '' }));

/**
 * Comparing with `true` makes `notify` a boolean in any case: a missing option, or a truthy value
 * such as 1, gives false. The two reads of a channel pass no options and so get false as well.
 */
const ofChannel = (id: string, options?: ChangeOptions) => ({
  channel: true,
  id,
  notify: options?.enableNotificationToChannelMembers === true,
});

/** The packets behind the attribute operations. A change that names no channel is the user's own. */
export class AttributeRequests {
  constructor(private readonly line: Line) {}

  /**
   * Neither `channel` nor `id` is set here, nor in the other three changes to the local user's
   * attributes.
   */
  requestSetLocalUserAttributes(record: AttributeRecord) {
    return this.ask({ op: AttributeOp.SET, attributes: listOf(record) });
  }

  requestAddOrUpdateLocalUserAttributes(record: AttributeRecord) {
    return this.ask({ op: AttributeOp.MERGE, attributes: listOf(record) });
  }

  requestDeleteLocalUserAttributesByKeys(keys: string[]) {
    return this.ask({ op: AttributeOp.DELETE, keys });
  }

  requestClearLocalUserAttributes() {
    return this.ask({ op: AttributeOp.CLEAR });
  }

  /**
   * Unlike the changes above, a read names its user, because it may be about somebody else.
   */
  requestGetUserAttributeKeys(id: string) {
    return this.ask({ op: AttributeOp.KEYS, id });
  }

  requestGetUserAttributesByKeys(id: string, keys: string[]) {
    return this.ask({ op: AttributeOp.GET, id, keys });
  }

  requestSetChannelAttributes(id: string, record: AttributeRecord, options?: ChangeOptions) {
    return this.ask({ op: AttributeOp.SET, ...ofChannel(id, options), attributes: listOf(record) });
  }

  requestAddOrUpdateChannelAttributes(id: string, record: AttributeRecord, options?: ChangeOptions) {
    return this.ask({ op: AttributeOp.MERGE, ...ofChannel(id, options), attributes: listOf(record) });
  }

  requestDeleteChannelAttributesByKeys(id: string, keys: string[], options?: ChangeOptions) {
    return this.ask({ op: AttributeOp.DELETE, ...ofChannel(id, options), keys });
  }

  requestClearChannelAttributes(id: string, options?: ChangeOptions) {
    return this.ask({ op: AttributeOp.CLEAR, ...ofChannel(id, options) });
  }

  requestGetChannelAttributesKeys(id: string) {
    return this.ask({ op: AttributeOp.KEYS, ...ofChannel(id) });
  }

  requestGetChannelAttributesByKeys(id: string, keys: string[]) {
    return this.ask({ op: AttributeOp.GET, ...ofChannel(id), keys });
  }

  /**
   * Takes a partial request, since no operation fills in all the fields: CLEAR for the local user
   * consists of its `op` alone.
   */
  private ask(request: Partial<AttributeReq>): Promise<AttributeRet> {
    return this.line.request('AttributeReq', request, 'AttributeRet', CODES);
  }
}
