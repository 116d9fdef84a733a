import { useCallback, useEffect, useRef, useState } from 'react';

/** A strip of equally wide items: whether they fit, and a step by one of them. */
export function useStrip() {
  const strip = useRef<HTMLDivElement>(null);
  const [isOverflowing, setOverflowing] = useState(false);
  const itemWidth = () => strip.current?.firstElementChild?.getBoundingClientRect().width ?? 0;

  const measure = useCallback(() => {
    const { children, clientWidth = 0 } = strip.current ?? {};
    // A zoomed page measures in fractions of a pixel.
    setOverflowing(itemWidth() * (children?.length ?? 0) - clientWidth >= 1);
  }, []);

  useEffect(() => {
    if (!strip.current) return;
    const observer = new ResizeObserver(measure);
    observer.observe(strip.current);
    return () => observer.disconnect();
  }, [measure]);

  const move = (items: number) => strip.current?.scrollBy({ left: items * itemWidth() });
  return { strip, isOverflowing, measure, move };
}
