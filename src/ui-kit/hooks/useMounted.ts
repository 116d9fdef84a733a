import { useEffect, useRef } from 'react';

/** Read it in what ends later than the component may: `.current` is false once that is gone. */
export function useMounted() {
  const mounted = useRef(true);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return mounted;
}
