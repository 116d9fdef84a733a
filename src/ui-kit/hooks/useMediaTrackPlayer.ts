import { useEffect, useRef } from 'react';

/** What can show itself in an element of the page. */
export interface PlayableTrack {
  play?(element: HTMLElement, fitMode?: boolean): unknown;
  stop?(preview?: boolean): unknown;
}

export interface MediaTrackPlayerOptions {
  track?: PlayableTrack | null;
  fitMode?: boolean;
  preview?: boolean;
}

/** One picture that can't be shown must not take the whole page down with it. */
async function attempt(action: string, call: () => unknown) {
  try {
    await call();
  } catch (error) {
    console.error(`a track failed to ${action}`, error);
  }
}

/** Plays the track in the element that gets the reference, and stops it when track or element go. */
export function useMediaTrackPlayer({ track, fitMode, preview }: MediaTrackPlayerOptions) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = box.current;
    if (element) void attempt('play', () => track?.play?.(element, fitMode));
    return () => void attempt('stop', () => track?.stop?.(preview));
  }, [track, fitMode, preview]);
  return box;
}
