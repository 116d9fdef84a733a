import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** For a box with a largest height: where its content scrolls, the keyboard must reach it. */
export function useScrollStop<T extends HTMLElement>(
  content: unknown,
): { ref: RefObject<T | null>; tabIndex?: 0 } {
  const ref = useRef<T>(null);
  const [scrolls, setScrolls] = useState(false);
  useLayoutEffect(() => {
    const { scrollHeight = 0, clientHeight = 0 } = ref.current ?? {};
    setScrolls(scrollHeight > clientHeight);
  }, [content]);
  return { ref, tabIndex: scrolls ? 0 : undefined };
}
