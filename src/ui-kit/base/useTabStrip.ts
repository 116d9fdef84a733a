import { useLayoutEffect, useRef, useState } from 'react';

/** Knows whether the tabs fit in their strip, and scrolls the chosen one into it. */
export function useTabStrip(activeKey: string | undefined, count: number) {
  const ref = useRef<HTMLDivElement>(null);
  const [isOverflowing, setOverflowing] = useState(false);

  useLayoutEffect(() => {
    const strip = ref.current;
    if (!strip) return;
    const measure = () => setOverflowing(strip.scrollWidth > strip.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(strip);
    measure();
    return () => observer.disconnect();
  }, [count]);

  useLayoutEffect(() => {
    const tab = ref.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    // `scrollIntoView` would scroll the host's page as well.
    tab?.parentElement?.scrollTo({ left: tab.offsetLeft - tab.offsetWidth / 2 });
    // The control for more tabs takes its room from the strip.
  }, [activeKey, isOverflowing]);

  return { ref, isOverflowing };
}
