import { afterEach, expect, test, vi } from 'vitest';
import { LocalVideoTrack } from '..';
import { closeAll } from '../testing/tracks';
import { TrackProcessor } from './track-processor';

afterEach(closeAll);

const picture = () =>
  document.createElement('canvas').captureStream().getVideoTracks()[0] as MediaStreamTrack;

class Processor extends TrackProcessor {
  readonly kind = 'video';
  /**
   * A field, so each processor counts its own `destroy` calls.
   */
  destroy = vi.fn<() => void>();
  /**
   * Does nothing, so an output changes only where the test calls `updateOutput`.
   */
  protected async _setInput(): Promise<void> {}
  protected _removeInput(): void {}
}

test('each processor works on what the one before gives; the last one decides what is sent', async () => {
  const [captured, smooth, bright, other] = [picture(), picture(), picture(), picture()];
  const track = new LocalVideoTrack(captured);
  const sent: MediaStreamTrack[] = [];
  track.on('@need_replace_track', (media, done) => {
    sent.push(media);
    done();
  });
  const [first, last] = [new Processor(), new Processor()];
  // `last` is registered twice on purpose: the repeat must not make it its own predecessor.
  for (const processor of [first, last, last]) await track._registerTrackProcessor(processor);
  expect([first.input, last.input]).toEqual([captured, captured]);

  await first.updateOutput(smooth);
  expect([last.input, sent]).toEqual([smooth, []]);
  await last.updateOutput(bright);
  await track._updateOriginMediaStreamTrack(other, true);
  expect([first.input, sent]).toEqual([other, [bright, bright]]);
  await last.updateOutput(undefined);
  expect(sent.at(-1)).toBe(other);

  // A second close must not destroy the processors again.
  track.close();
  track.close();
  expect(last.destroy).toHaveBeenCalledOnce();
  expect([captured.readyState, other.readyState]).toEqual(['ended', 'ended']);
});
