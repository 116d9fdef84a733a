/*
 * Ties one player and its shared playback to a media element, and hands React a snapshot of them
 * to draw. Cues of animations and new slide surroundings go in through the playback; what they
 * change comes back as the player's 'changed' event, which is copied into `view`. The surroundings
 * travel in a ref, so a new value updates the running playback instead of rebuilding it.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useSlide, useSlideMedia } from '../slide-context';
import { LocalPlayer } from './local-player';
import type { MediaRef } from './media-ref';
import { AudioMixer } from './mixer';
import { SharedPlayback } from './shared-playback';

const AT_FIRST = { playing: false, refused: false, currentTime: 0, duration: 0 };

/** Binds a media element to its slide: to the shared state, and to the commands of animations. */
export function usePlayback(shapeId: string, media: MediaRef & { resURL: string }) {
  const { mediaType, resURL, startTime, endTime } = media;
  const { data, animeContext } = useSlide();
  const slide = useSlideMedia();
  const elementRef = useRef<HTMLVideoElement>(null);
  const slideRef = useRef(slide);
  const playbackRef = useRef<SharedPlayback>(undefined);
  const [view, setView] = useState(AT_FIRST);

  // The caller must render the element with `elementRef`, since the player takes it as soon as
  // this runs.
  useLayoutEffect(() => {
    const player = new LocalPlayer(
      elementRef.current!,
      { mediaType, resURL, startTime, endTime },
      data.animations.mediaSettings.get(shapeId),
      data.rtcClient && new AudioMixer(data.rtcClient, resURL, data.logger),
    );
    player.on('failed', (error) =>
      (data.logger ?? console).error(`play ${mediaType} exception: ${String(error)}`),
    );
    const playback = new SharedPlayback(player, shapeId, mediaType, slideRef.current);
    player.on('changed', () => {
      // `playback.playing` is what is wanted. A refused player still has it true, so the view must
      // subtract the refusal.
      const { refused, time, duration } = player;
      setView({ playing: playback.playing && !refused, refused, currentTime: time, duration });
    });
    const stopListening = animeContext.onCue((cue, sequence) => {
      if ('spId' in cue && cue.spId === shapeId)
        playback.command(cue, slideRef.current.originOfStep(sequence));
    });
    playbackRef.current = playback;
    return () => {
      stopListening();
      playback.dispose();
    };
  }, [data, animeContext, shapeId, mediaType, resURL, startTime, endTime]);

  // Must stay below the effect above. When both run in one commit, the playback is built with the
  // former surroundings and is brought up to date here.
  useLayoutEffect(() => {
    slideRef.current = slide;
    playbackRef.current?.update(slide);
  }, [slide]);

  return { elementRef, playbackRef, view };
}
