import { useEffect, useRef } from 'react';

/** Read it in what ends later than the component may: `.current` is false once that is gone. */
export function useMountedRef() {
  const mounted = useRef(true);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return mounted;
}

/** The flag as it is while the component renders. */
export const useMounted = (): boolean => useMountedRef().current;
