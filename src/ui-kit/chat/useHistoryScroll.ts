import { useEffect, useLayoutEffect, useRef } from 'react';
import type { ChatPanelProps } from './chat-props';

/** Pixels from the end that still count as being there: a zoomed page scrolls by fractions. */
const NEAR_END = 4;

const scrollable = (list: HTMLElement) => list.scrollHeight - list.clientHeight;

/**
 * Where the history stands. It follows new messages while its end is in view. Else what is being read stays in
 * its place, whether newer messages come below it or older ones, fetched at the top, above it.
 */
export function useHistoryScroll(
  messages: NonNullable<ChatPanelProps['messages']>,
  onPullFresh?: () => unknown,
) {
  const ref = useRef<HTMLDivElement>(null);
  /** Pixels of the view and of the whole list when they were last answered to, and of what lies below the view. */
  const view = useRef({ height: 0, whole: 0, below: 0 });
  // Ids hold the place in the list, so they don't tell whether the first message is another one.
  const first = `${messages[0]?.uid} ${messages[0]?.timestamp}`;
  const firstBefore = useRef(first);

  const standAt = (list: HTMLElement, top: number) => {
    list.scrollTop = top;
    const { clientHeight: height, scrollHeight: whole } = list;
    view.current = { height, whole, below: whole - height - list.scrollTop };
  };

  useLayoutEffect(() => {
    const list = ref.current!;
    const { whole, below } = view.current;
    const addedAbove = first === firstBefore.current ? 0 : list.scrollHeight - whole;
    firstBefore.current = first;
    standAt(list, below <= NEAR_END ? scrollable(list) : list.scrollTop + addedAbove);
  }, [messages.length, first]);

  // The field below grows while something is written: the lowest message stays above it.
  useEffect(() => {
    const list = ref.current!;
    const observer = new ResizeObserver(() => {
      const { height, whole, below } = view.current;
      // Its first call tells of no change, and would undo a scroll that hasn't been heard of yet.
      if (list.clientHeight !== height || list.scrollHeight !== whole)
        standAt(list, scrollable(list) - below);
    });
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  const onScroll = () => {
    const list = ref.current!;
    // The height that was answered to: by now the field may have grown further.
    view.current.below = list.scrollHeight - view.current.height - list.scrollTop;
    // A box that grew may show everything: then it was the box that scrolled, and the end is in view.
    if (scrollable(list) <= 0) view.current.below = 0;
    else if (list.scrollTop <= 0) onPullFresh?.();
  };
  const followEnd = () => {
    if (ref.current) standAt(ref.current, scrollable(ref.current));
  };
  return { ref, onScroll, followEnd };
}
