import { useEffect, useRef } from 'react';

/** For what ends later than the component may: `.current` is true as long as that is there. */
export function useMounted(): { readonly current: boolean } {
  const mounted = useRef(true);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return mounted;
}
