/*
 * Checks, with recorded calls and no native engine, that a renderer keeps its place when its track
 * changes and that reported frame rates move a local renderer out of its waiting state.
 */
import { expect, test } from 'vitest';
import { LocalVideoRenderState } from '../enums';
import type { MediaService } from './media-service';
import { LocalUserRenderer, RemoteUserRenderer } from './renderers';
import type { VideoTrack } from './tracks';

const { Init, Playing, Failed } = LocalVideoRenderState;
const element = {} as HTMLElement;
/**
 * The empty context leaves engine undefined, so the native steps are skipped and only the track is
 * called.
 */
const options = { context: {} as MediaService, uid: 1, channel: 'math', sourceType: 'default' } as const;

function trackNamed(name: string, calls: unknown[][]): VideoTrack {
  return {
    isPlaying: false,
    play: (...args) => calls.push([name, 'play', ...args]),
    stop: () => calls.push([name, 'stop']),
    getTrackId: () => name,
  };
}

test('a new track takes over the place of the old one, and a screen shows to its edges', () => {
  const calls: unknown[][] = [];
  const renderer = new RemoteUserRenderer({ ...options, videoTrack: trackNamed('old', calls) });
  renderer.play(element, true);
  renderer.videoTrack = trackNamed('new', calls);
  renderer.stop();
  expect(calls).toEqual([
    ['old', 'play', element, { fit: 'contain' }],
    ['old', 'stop'],
    ['new', 'play', element, { fit: 'contain' }],
    ['new', 'stop'],
  ]);
});

test('a camera that gives no picture in four reports has failed, until it gives one', () => {
  const renderer = new LocalUserRenderer(options);
  // The first three reports are endured, NaN among them because NaN > 0 is false; the fourth
  // exceeds PATIENT_REPORTS. After 15 the state is no longer Init, so the last 0 changes nothing.
  const states = [0, Number.NaN, 0, 0, 15, 0].map((rate) => {
    renderer.setFPS(rate);
    return renderer.renderState;
  });
  expect(states).toEqual([Init, Init, Init, Failed, Playing, Playing]);
});
