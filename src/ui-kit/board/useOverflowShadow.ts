import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useDebounced } from '../hooks/useDebounced';

/** Milliseconds of quiet after a burst of events before the heights are read again. */
const AFTER_RESIZE = 200;
const AFTER_SCROLL = 50;

/** Whether more tools lie below the bar's lower edge. */
export function useOverflowShadow(tools: unknown[], fullHeight: number, isOpened: boolean) {
  const frame = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [hasShadow, setShadow] = useState(false);

  const checkFrame = useCallback(() => setShadow(frame.current?.offsetHeight !== fullHeight), [fullHeight]);
  useEffect(checkFrame, [checkFrame, tools, isOpened]);

  const resized = useEffectEvent(useDebounced(checkFrame, AFTER_RESIZE));
  useEffect(() => {
    const observer = new ResizeObserver(() => resized());
    observer.observe(frame.current!);
    return () => observer.disconnect();
  }, []);

  const onScroll = useDebounced(() => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = list.current ?? {};
    // A zoomed page scrolls by fractions of a pixel.
    setShadow(scrollHeight - scrollTop - clientHeight >= 1);
  }, AFTER_SCROLL);
  return { frame, list, hasShadow, onScroll };
}
