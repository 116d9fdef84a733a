/*
 * Runs the shared connection code in a real browser, by way of the subscribing connection: the
 * time limit for candidates, hooks that aren't functions, and the logging of failed answers. No
 * gateway takes part; the connections make their own offers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { logger, LogLevel, SdkParameters } from '../../../foundation';
import { SubscribePeerConnection } from './subscribe-peer-connection';

logger.setLogLevel(LogLevel.NONE);

test.each([
  ['ran', 0, true],
  ['stood still', 10_000, false],
])('a page that %s has its candidates counted after their time is up', async (_how, stall, isGivenUp) => {
  // The constructor starts the candidate timer, so the fake timers and the fixed clock have to be
  // in place before it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const now = performance.now();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(now);
  const pc = new SubscribePeerConnection({ turnServer: { mode: 'off', servers: [] } });
  onTestFinished(() => pc.close());
  clock.mockReturnValue(now + stall + SdkParameters.CANDIDATE_TIMEOUT);
  vi.advanceTimersByTime(SdkParameters.CANDIDATE_TIMEOUT);
  // Gathering and polling below need time that really passes.
  vi.useRealTimers();
  clock.mockRestore();
  // A stall of 0 fires the timer 500 ms before its limit, which ends the wait. At 10,000 it comes
  // 9,500 ms past the limit, so the wait begins anew.
  expect(pc.allCandidateReceived).toBe(isGivenUp);
  await pc.setOfferSDP(await pc.createOfferSDP());
  await expect.poll(() => pc.localCandidateCount).toBeGreaterThan(0);
});

test('what an application has set in place of a hook is passed by', async () => {
  const pc = new SubscribePeerConnection({ turnServer: { mode: 'off', servers: [] } });
  SdkParameters.CUSTOM_SUB_OFFER_MODIFIER = true as never;
  onTestFinished(() => {
    SdkParameters.CUSTOM_SUB_OFFER_MODIFIER = undefined;
    pc.close();
  });
  await expect(pc.setOfferSDP(await pc.createOfferSDP())).resolves.toBeUndefined();
});

test('an answer that fails is told of, but not once the connection is closed', async () => {
  const pc = new SubscribePeerConnection({ turnServer: { mode: 'off', servers: [] } });
  const tell = vi.spyOn(logger, 'error');
  onTestFinished(() => tell.mockRestore());
  const fail = () => expect(pc.setAnswerSDP('no answer')).rejects.toThrow('SET_ANSWER_FAILED');
  // The offer has to be set first: in `stable`, an InvalidStateError would be swallowed as a
  // repeated answer.
  await pc.setOfferSDP(await pc.createOfferSDP());
  await fail();
  pc.close();
  await fail();
  expect(tell).toHaveBeenCalledOnce();
});
