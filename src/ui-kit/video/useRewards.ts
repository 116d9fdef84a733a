import { useState } from 'react';
import { v4 as uuid } from 'uuid';
import { usePrevious } from '../hooks/usePrevious';
import { useWatch } from '../hooks/useWatch';

/** The running animations: one more for each rise of the same user's stars. */
export function useRewards(user: string, stars: number) {
  const [running, setRunning] = useState<string[]>([]);
  const previousUser = usePrevious(user);
  useWatch(stars, (previous = stars) => {
    if (user === previousUser && stars > previous) setRunning((ids) => [...ids, uuid()]);
  });
  const end = (id: string) => setRunning((ids) => ids.filter((other) => other !== id));
  return { running, end };
}
