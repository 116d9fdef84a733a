import { afterEach, expect, test, vi } from 'vitest';
import { ErrorCode, OrvanaRTCError } from './errors';
import { logger } from './reporting/logger';

afterEach(() => void vi.restoreAllMocks());

test('the text names the code, and the details when there are any', () => {
  expect(String(new OrvanaRTCError(ErrorCode.OPERATION_ABORTED))).toBe('OrvanaRTCError OPERATION_ABORTED: ');
  const error = new OrvanaRTCError(ErrorCode.NETWORK_RESPONSE_ERROR, 404, { retry: true });
  expect(error.message).toBe('OrvanaRTCError NETWORK_RESPONSE_ERROR: 404');
  expect(String(error)).toBe('OrvanaRTCError NETWORK_RESPONSE_ERROR: 404 data: {"retry":true}');
  expect(error.name).toBe('OrvanaRTCException');
});

test('throw() logs one line before the error leaves', () => {
  const log = vi.spyOn(logger, 'error').mockReturnValue();
  const error = new OrvanaRTCError(ErrorCode.CROSS_CHANNEL_FAILED_JOIN_SRC);
  expect(() => error.throw()).toThrow(error);
  expect(log.mock.calls).toEqual([['OrvanaRTCError CROSS_CHANNEL_FAILED_JOIN_SEC: ']]);
});
