import { useEffect, useRef } from 'react';

/**
 * Once, `delay` milliseconds after the component appeared; never when it has gone before.
 * The first render's function and delay hold: what is drawn again lives no longer for that.
 */
export function useTimeout(callback: (() => void) | undefined, delay: number): void {
  const first = useRef({ callback, delay });
  useEffect(() => {
    const timer = setTimeout(() => first.current.callback?.(), first.current.delay);
    return () => clearTimeout(timer);
  }, []);
}
