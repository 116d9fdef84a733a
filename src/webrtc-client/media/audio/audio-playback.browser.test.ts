/*
 * Plays tracks through the page's real media elements. The elements are out of reach of the tests,
 * so spies on `HTMLMediaElement.prototype` both script the browser's answers and reveal, through
 * `mock.contexts`, which element was called.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { closeAll, PATIENT, openTone } from '../testing/tracks';
import { onAudioAutoplayFailed, RemoteAudioTrack } from '..';

afterEach(() => {
  closeAll();
  // The spies sit on a prototype that all media elements share, so one left in place would reach
  // into the next test.
  vi.restoreAllMocks();
});

const press = () => document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));

test('refused sound is told once, and starts at the next press wherever it is still wanted', async () => {
  const refusal = new DOMException('no gesture yet', 'NotAllowedError');
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(refusal);
  const told = vi.fn<() => void>();
  onAudioAutoplayFailed(told);
  const [wanted, also, stopped] = [openTone(), openTone(), openTone()];
  for (const track of [wanted, also, stopped]) track.play();
  // Three starts are refused, but the listener is to hear of them once.
  await expect.poll(() => told.mock.calls.length, PATIENT).toBe(1);
  stopped.stop();

  // Copied before `mockClear` below; calls are listed in order, so these are the elements of
  // `wanted` and `also`.
  const refused = play.mock.contexts.slice(0, 2);
  // Browsers wait for the end of a touch.
  document.body.dispatchEvent(new Event('touchstart', { bubbles: true }));
  // Lets the refusals of this touch arrive, which put the elements back in the queue; without that
  // the press would find it empty.
  await new Promise((resolve) => setTimeout(resolve));
  play.mockClear().mockResolvedValue();
  press();
  // The first press has emptied the queue, so the second must start nothing again.
  press();
  expect(play.mock.contexts).toEqual(refused);
  expect(told).toHaveBeenCalledTimes(1);

  play.mockRejectedValue(refusal);
  stopped.play();
  await expect.poll(() => told.mock.calls.length, PATIENT).toBe(2);
});

test('received sound goes on when a new connection brings another source', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  const remote = new RemoteAudioTrack(openTone().getMediaStreamTrack(true), 11, 11);
  remote.play();
  const element = play.mock.contexts[0] as HTMLAudioElement;
  await expect.poll(() => element.currentTime, PATIENT).toBeGreaterThan(0);
  // The checks stay with the first element: it has to carry on with the new source.
  remote._updateOriginMediaStreamTrack(openTone().getMediaStreamTrack(true));
  const before = element.currentTime;
  await expect.poll(() => !element.paused && element.currentTime, PATIENT).toBeGreaterThan(before);
  remote._destroy();
});

test('a browser without a choice of outputs plays on its own one', async () => {
  // Kept for the `finally` block, as `restoreAllMocks` brings back spies only, not a deleted
  // method.
  const { setSinkId } = HTMLMediaElement.prototype;
  Reflect.deleteProperty(HTMLMediaElement.prototype, 'setSinkId');
  try {
    const tone = openTone();
    await tone.setPlaybackDevice('headset');
    tone.play();
    expect(tone.isPlaying).toBe(true);
  } finally {
    Object.assign(HTMLMediaElement.prototype, { setSinkId });
  }
});

test('the chosen output and the volume hold from the moment the track plays, and end with it', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  const setSinkId = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId').mockResolvedValue();
  const tone = openTone();
  await tone.setPlaybackDevice('headset');
  tone.setVolume(50);
  tone.play();
  const element = play.mock.contexts[0] as HTMLAudioElement;
  // Nothing played when the device was chosen, so the one call comes from `play`.
  expect(setSinkId.mock.calls).toEqual([['headset']]);
  expect(element.volume).toBe(0.5);
  tone.setVolume(1000);
  // 1000 is cut to 100 and divided by 100, as an element takes no volume above 1.
  expect(element.volume).toBe(1);
  await expect.poll(() => element.currentTime, PATIENT).toBeGreaterThan(0);

  setSinkId.mockRejectedValueOnce(new DOMException('gone', 'NotFoundError'));
  await expect(tone.setPlaybackDevice('gone')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  tone.stop();
  expect(element.srcObject).toBeNull();
  setSinkId.mockClear();
  tone.play();
  // `stop` has forgotten the device, so the new element stays on the default output.
  expect(setSinkId).not.toHaveBeenCalled();
});
