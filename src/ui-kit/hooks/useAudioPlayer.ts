import { useEffect, useRef } from 'react';

const start = async (player: HTMLAudioElement) => {
  await player.play();
};

/** Plays the sound once while the component is there. */
export function useAudioPlayer(url: string): void {
  const first = useRef(url);
  useEffect(() => {
    const player = new Audio(first.current);
    // The browser may refuse sound before the first click, and a pause ends the promise too.
    start(player).catch(() => {});
    return () => player.pause();
  }, []);
}
