import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/**
 * Where the history stands. It follows its end until somebody scrolls to the top, where older messages are
 * fetched: from then on, until the next message is sent, what was on top stays in view.
 */
export function useHistoryScroll(count: number, onPullFresh?: () => unknown) {
  const ref = useRef<HTMLDivElement>(null);
  const [mode, setMode] = useState<'bottom' | 'top'>('bottom');
  const heightAtTop = useRef(0);
  /** Pixels of the view, and of what lies below it. */
  const view = useRef({ height: 0, below: 0 });

  useLayoutEffect(() => {
    const list = ref.current;
    if (!list) return;
    const { scrollHeight, clientHeight } = list;
    list.scrollTop = mode === 'bottom' ? scrollHeight : scrollHeight - heightAtTop.current;
    view.current = { height: clientHeight, below: scrollHeight - clientHeight - list.scrollTop };
  }, [count, mode]);

  // The field below grows while something is written: the lowest message stays above it.
  useEffect(() => {
    const list = ref.current;
    if (!list) return;
    const keepLowest = () => {
      view.current.height = list.clientHeight;
      list.scrollTop = list.scrollHeight - view.current.height - view.current.below;
    };
    const observer = new ResizeObserver(keepLowest);
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  const onScroll = () => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = ref.current ?? {};
    // The height that was answered to: by now the field may have grown further.
    view.current.below = scrollHeight - view.current.height - scrollTop;
    // A box that grew may show everything: then it was the box that scrolled, and the end is in view.
    if (scrollTop > 0 || scrollHeight <= clientHeight) return;
    heightAtTop.current = scrollHeight;
    setMode('top');
    onPullFresh?.();
  };
  return { ref, onScroll, followEnd: () => setMode('bottom') };
}
