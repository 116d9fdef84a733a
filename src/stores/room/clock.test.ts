/*
 * Checks that the class clock returns to the service's time after the computer's clock jumps, even
 * when the first request for it fails.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type CheckInResult, eduSDKApi } from '../../services/edu-sdk-api';
import { Member } from '../testing/member';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const HOUR = 3_600_000;

test.each([
  ['was set ahead', HOUR, 0],
  ['was set back', -HOUR, 0],
  ['has slept', HOUR, HOUR],
])("the class goes by the service's time when the computer %s", async (_what, jump, passed) => {
  vi.useFakeTimers();
  const begin = Date.now();
  const { room } = Member.offline('tom');
  // The tick at 1 s asks and fails, the one at 2 s gets the answer, and the one at 3 s shows it:
  // 3,603,000 ms after `begin` for the sleep, 3,000 for the others.
  vi.spyOn(eduSDKApi, 'getTime')
    .mockRejectedValueOnce(new Error('the line is not back yet'))
    .mockImplementation(async () => begin + passed + 2000);
  room.clock.start({ ts: begin, startTime: begin, duration: 1800, closeDelay: 0 } as CheckInResult);
  vi.setSystemTime(begin + jump);
  await vi.advanceTimersByTimeAsync(3000);
  expect(room.calibratedTime - begin).toBe(passed + 3000);
  room.clock.stop();
});
