import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ChatMessage } from './chat-props';

/** Pixels from the end that still count as being there: a zoomed page scrolls by fractions. */
const NEAR_END = 4;

const scrollable = (list: HTMLElement) => list.scrollHeight - list.clientHeight;

/** Ids hold the place in the list, so they don't tell whether it is another message. */
const nameOf = (message?: ChatMessage) => `${message?.uid} ${message?.timestamp}`;

export interface HistoryScroll {
  /** Of the list that scrolls. */
  ref: RefObject<HTMLDivElement | null>;
  /** Something came below what is being read. */
  hasNews: boolean;
  onScroll: () => void;
  followEnd: () => void;
}

/**
 * Where the history stands. It follows new messages until the reader scrolls up himself. Then what is being read
 * stays in its place, whether newer messages come below it or older ones, fetched at the top, above it.
 */
export function useHistoryScroll(messages: ChatMessage[], onPullFresh?: () => unknown): HistoryScroll {
  const ref = useRef<HTMLDivElement>(null);
  /** Pixels of the view and of the whole list when they were last answered to, and of what lies below the view. */
  const view = useRef({ height: 0, whole: 0, below: 0 });
  const [hasNews, setNews] = useState(false);
  const first = nameOf(messages[0]);
  const last = nameOf(messages.at(-1));
  const before = useRef({ first, last });

  const standAt = (list: HTMLElement, top: number) => {
    list.scrollTop = top;
    const { clientHeight: height, scrollHeight: whole } = list;
    view.current = { height, whole, below: whole - height - list.scrollTop };
  };
  const hasOtherSize = ({ clientHeight, scrollHeight }: HTMLElement) =>
    clientHeight !== view.current.height || scrollHeight !== view.current.whole;
  /** The lowest message in view stays there: the notice of a muted chat or a growing field takes the top ones away. */
  const keepBelow = (list: HTMLElement) => standAt(list, scrollable(list) - view.current.below);

  useLayoutEffect(() => {
    const list = ref.current!;
    const { whole, below } = view.current;
    const addedAbove = first === before.current.first ? 0 : list.scrollHeight - whole;
    const follows = below <= NEAR_END;
    if (!follows && last !== before.current.last) setNews(true);
    before.current = { first, last };
    standAt(list, follows ? scrollable(list) : list.scrollTop + addedAbove);
  }, [messages, first, last]);

  useEffect(() => {
    const list = ref.current!;
    const observer = new ResizeObserver(() => {
      // Its first call tells of no change, and would undo a scroll that hasn't been heard of yet.
      if (hasOtherSize(list)) keepBelow(list);
    });
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  const onScroll = () => {
    const list = ref.current!;
    // With another size it was the browser that scrolled, not the reader.
    if (hasOtherSize(list)) return keepBelow(list);
    view.current.below = scrollable(list) - list.scrollTop;
    if (view.current.below <= NEAR_END) setNews(false);
    if (scrollable(list) > 0 && list.scrollTop <= 0) onPullFresh?.();
  };
  const followEnd = () => {
    if (ref.current) standAt(ref.current, scrollable(ref.current));
    setNews(false);
  };
  return { ref, hasNews, onScroll, followEnd };
}
