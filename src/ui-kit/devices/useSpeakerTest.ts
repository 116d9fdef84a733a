import { useEffect, useRef, useState } from 'react';

/** Milliseconds between two random levels: the sound isn't measured, the bar only shows that it plays. */
const STEP = 500;
const HIGHEST_LEVEL = 33;

/** Plays a test sound, with a level that moves while it plays. */
export function useSpeakerTest(url = '') {
  const [isPlaying, setPlaying] = useState(false);
  const [level, setLevel] = useState(0);
  const stop = useRef<() => void>(undefined);
  useEffect(() => () => stop.current?.(), []);

  const start = () => {
    const player = new Audio(url);
    const timer = setInterval(() => setLevel(Math.floor(Math.random() * (HIGHEST_LEVEL + 1))), STEP);
    stop.current = () => {
      clearInterval(timer);
      player.pause();
    };
    const end = () => {
      stop.current?.();
      setPlaying(false);
      setLevel(0);
    };
    player.addEventListener('ended', end);
    // The connection may also break while it plays.
    player.addEventListener('error', end);
    setPlaying(true);
    // A sound that can't be loaded must not keep the button from being tried again.
    player.play().catch(end);
  };
  return { isPlaying, level, start };
}
