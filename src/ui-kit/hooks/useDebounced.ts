import { useEffect, useRef } from 'react';

/** Calls back once a burst of calls has been quiet for `delay` milliseconds. */
export function useDebounced(callback: () => void, delay: number): () => void {
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return () => {
    clearTimeout(timer.current);
    timer.current = window.setTimeout(callback, delay);
  };
}
