import { useEffect, useState } from 'react';
import { useWatch } from '../hooks/useWatch';

/** True for `time` milliseconds after the count rose; another rise meanwhile changes nothing, a fall ends it. */
export function useArrivalFlash(count: number, time: number): boolean {
  const [isFlashing, setFlashing] = useState(false);
  useWatch(count, (previous = 0) => setFlashing(count > previous));
  useEffect(() => {
    if (!isFlashing) return;
    const timer = setTimeout(setFlashing, time, false);
    return () => clearTimeout(timer);
  }, [isFlashing, time]);
  return isFlashing;
}
