/*
 * Plays a real tone in a real browser and measures what arrives at the element that finally
 * sounds. The sound passes from the page's element through the audio graph and a pair of peer
 * connections to a player, or straight from the graph to a player when the pair can't be set up.
 * Spies on prototypes reach the units and players that are otherwise kept private.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { getAudioContext, LocalAudioTrack } from '..';
import { PATIENT } from '../testing/tracks';
import { toneFile } from '../testing/sound-file';
import { cancelEchoOf } from './external-media';
import { LocalEchoCancellation } from './local-echo-cancellation';

afterEach(() => void vi.restoreAllMocks());

async function playTone(): Promise<HTMLAudioElement> {
  // The file lasts one second, so it must loop to outlast the polling.
  const element = Object.assign(new Audio(URL.createObjectURL(new Blob([toneFile(1)]))), { loop: true });
  onTestFinished(() => element.pause());
  await element.play();
  return element;
}

const trackOf = (player: HTMLMediaElement) => (player.srcObject as MediaStream).getAudioTracks()[0]!;

function levelOf(player: HTMLMediaElement) {
  // A clone is metered, so that closing the meter leaves the player's own track alone.
  const meter = new LocalAudioTrack(trackOf(player).clone());
  onTestFinished(() => meter.close());
  return () => expect.poll(() => meter.getVolumeLevel(), PATIENT);
}

/** The next element that is told to play. */
function nextPlayer(): Promise<HTMLMediaElement> {
  // Clearing drops calls recorded by an earlier spy, so the first context is a player started from
  // here on.
  const { contexts } = vi.spyOn(HTMLMediaElement.prototype, 'play').mockClear().mock;
  return vi.waitUntil(() => contexts[0] as HTMLMediaElement, PATIENT);
}

test("an element's sound is heard at the far end of the loop, also after a second start", async () => {
  const element = await playTone();
  const start = vi.spyOn(LocalEchoCancellation.prototype, 'startEchoCancellation');
  cancelEchoOf(element);
  cancelEchoOf(element);
  const [unit, ...others] = start.mock.contexts as [LocalEchoCancellation];
  // Neither the follow-up in the constructor nor the repeated call starts a second loop.
  expect(others).toEqual([]);
  await start.mock.results[0]!.value;
  const [player, [sender, receiver]] = [unit.audioPlayerElement!, unit.peerPair!];
  expect(trackOf(player)).toBe(receiver.getReceivers()[0]!.track);
  const level = levelOf(player);
  await level().toBeGreaterThan(0.2);
  element.pause();
  await level().toBeLessThan(0.05);

  await element.play();
  // Closes the old pair and player first, then reuses the same audio track, as the element can
  // enter the graph only once.
  await unit.startEchoCancellation();
  expect([player.paused, sender.signalingState, unit.audioPlayerElement!.paused]).toEqual([
    true,
    'closed',
    false,
  ]);
  await levelOf(unit.audioPlayerElement!)().toBeGreaterThan(0.2);
  unit.close();
}, 60_000);

test('an element stays audible where the loop fails', async () => {
  const element = await playTone();
  // The audio track is made before the offer fails, so there is something to play past the loop.
  vi.spyOn(RTCPeerConnection.prototype, 'createOffer').mockRejectedValue(new Error('no way'));
  cancelEchoOf(element);
  const player = await nextPlayer();
  await levelOf(player)().toBeGreaterThan(0.2);
  expect(player.paused).toBe(false);
}, 60_000);

test('an element that another graph has taken is refused', async () => {
  const element = new Audio();
  // An element takes a single source node, so the unit's own attempt throws.
  getAudioContext().createMediaElementSource(element);
  const unit = new LocalEchoCancellation(element, getAudioContext());
  await expect(unit.startEchoCancellation()).rejects.toMatchObject({ code: 'LOCAL_AEC_ERROR' });
  // The peer pair is made before the element is taken, so it is still open after the failure.
  unit.close();
});
