import { useLayoutEffect } from 'react';
import { useSlide } from '../slide-context';
import { withSource } from './source';

/** Plays the sounds of effects, each from its start, until they end or the slide goes. */
export function EffectSounds(): null {
  const { data, animeContext } = useSlide();
  useLayoutEffect(() => {
    const sounds = new Map<string, HTMLAudioElement>();
    const silence = () => sounds.forEach((sound) => sound.pause());
    const play = (url: string) => {
      const sound = sounds.get(url) ?? withSource(new Audio(), url);
      sounds.set(url, sound);
      sound.currentTime = 0;
      sound.play().catch((error: unknown) => {
        if (error instanceof DOMException && error.name === 'AbortError') return;
        // The next time it is asked for anew.
        sounds.delete(url);
        (data.logger ?? console).error(new Error(`Play effect sound failed: ${String(error)}`));
      });
    };
    const stopListening = animeContext.onCue((cue) => {
      if (cue.kind === 'silence') silence();
      const url = cue.kind === 'sound' && data.resourceLoader.loadURL('slide', cue.soundEffectId);
      if (url) play(url);
    });
    return () => {
      stopListening();
      silence();
    };
  }, [data, animeContext]);
  return null;
}
