/*
 * Checks keys and attribute records before they are sent, and throws errors with the attribute
 * operations' own codes for what does not pass. Both checkers return a shallow copy, which the
 * callers use from then on. A value is measured in UTF-8 bytes, a key by its string length.
 */
import { type AttributeLimits, attributesFit, RtmLimit } from '../../wire/rtm';
import { AttributeOperationError } from '../foundation/error-codes';
import { RtmInvalidArgumentError, RtmLimitExceededError } from '../foundation/errors';
import { isPlainRecord } from '../session/message-check';
import type { AttributeRecord } from './attribute-requests';

/** Bytes of each value, by its key. */
export type SizeMap = Record<string, number>;

/**
 * The two measures differ outside ASCII: '中' takes three bytes, so 2731 of them have a length of
 * 2731 but a size of 8193.
 */
export const sizeOf = (value: string): number => new TextEncoder().encode(value).length;

export const sizesOf = (record: AttributeRecord): SizeMap =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, sizeOf(value)]));

export const invalidArgument = (text = 'arguments is not valid', originalError?: unknown) =>
  new RtmInvalidArgumentError(text, {
    code: AttributeOperationError.ATTRIBUTE_OPERATION_ERR_INVALID_ARGUMENT,
    originalError,
  });

const isKey = (key: unknown, maxLength: number): boolean =>
  typeof key === 'string' && key.length > 0 && key.length <= maxLength;

/** Gives a copy: the caller may go on changing its own while the request runs. */
export function checkKeys(keys: string[], maxLength: number = RtmLimit.attributeKeyLength): string[] {
  // `every` is true for an empty list, so the length needs its own test.
  if (!Array.isArray(keys) || !keys.length || !keys.every((key) => isKey(key, maxLength)))
    throw invalidArgument();
  return [...keys];
}

/** Gives a copy, too. `attrSizeMap` stands for the attributes that the record is merged into. */
export function checkAttributes(
  record: AttributeRecord,
  limits: AttributeLimits,
  attrSizeMap: SizeMap = {},
): AttributeRecord {
  const isAttribute = ([key, value]: [string, unknown]) =>
    isKey(key, RtmLimit.attributeKeyLength) && typeof value === 'string';
  if (!isPlainRecord(record) || !Object.entries(record).every(isAttribute)) throw invalidArgument();
  // The new sizes are spread last, so a key that is known already counts once, with its new size:
  // { a: 5, b: 2 } merged with { a: 1 } is checked as 1 and 2.
  if (attributesFit(Object.values({ ...attrSizeMap, ...sizesOf(record) }), limits)) return { ...record };
  const { maxAttrsCount, maxAttrValueSize, maxTotalSize } = limits;
  throw new RtmLimitExceededError(
    [
      'The attributes exceed the limit of %d values, %d bytes each and %d in all',
      maxAttrsCount,
      maxAttrValueSize,
      maxTotalSize,
    ],
    AttributeOperationError.ATTRIBUTE_OPERATION_ERR_SIZE_OVERFLOW,
  );
}
