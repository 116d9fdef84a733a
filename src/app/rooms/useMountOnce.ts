import { useEffect, useRef } from 'react';

/** Runs it after the first drawing, and never again. */
export function useMountOnce(run: () => void): void {
  const hasRun = useRef(false);
  useEffect(() => {
    if (hasRun.current) return;
    hasRun.current = true;
    run();
  });
}
