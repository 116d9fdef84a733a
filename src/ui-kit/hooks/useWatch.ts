import { useCallback, useEffect, useRef } from 'react';

/**
 * Calls back with the value before the change, after each render that brought another one.
 * Returns a function that ends the watch.
 */
export function useWatch<T>(
  value: T,
  callback: (previous: T | undefined) => void,
  { immediate = false } = {},
) {
  const seen = useRef<{ value?: T; hasRun: boolean; isStopped: boolean }>({
    hasRun: false,
    isStopped: false,
  });
  useEffect(() => {
    const last = seen.current;
    if (last.isStopped) return;
    const isDue = last.hasRun ? !Object.is(value, last.value) : immediate;
    const previous = last.value;
    last.hasRun = true;
    last.value = value;
    if (isDue) callback(previous);
  });
  return useCallback(() => {
    seen.current.isStopped = true;
  }, []);
}
