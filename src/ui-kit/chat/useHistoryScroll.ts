import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { ChatMessage } from './chat-props';

/** Pixels from the end that still count as being there: a zoomed page scrolls by fractions. */
const NEAR_END = 4;

const scrollable = (list: HTMLElement) => list.scrollHeight - list.clientHeight;

/** Ids hold the place in the list, so they don't tell whether it is another message. */
const nameOf = (message?: ChatMessage) => `${message?.uid} ${message?.timestamp}`;

/** Where somebody reads. It outlasts the list, which is gone while the chat is closed. */
export interface ReadingPlace {
  /** Pixels of the view and of the whole list when they were last answered to, and of what lies below the view. */
  height: number;
  whole: number;
  below: number;
  /** Names of the first and the last message then. */
  first?: string;
  last?: string;
}

export const AT_END: ReadingPlace = { height: 0, whole: 0, below: 0 };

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
export function useHistoryScroll(
  messages: ChatMessage[],
  placeRef: RefObject<ReadingPlace>,
  onPullFresh?: () => unknown,
): HistoryScroll {
  const ref = useRef<HTMLDivElement>(null);
  const [hasNews, setNews] = useState(false);
  const first = nameOf(messages[0]);
  const last = nameOf(messages.at(-1));

  const standAt = (list: HTMLElement, top: number) => {
    list.scrollTop = top;
    const { clientHeight: height, scrollHeight: whole } = list;
    placeRef.current = { first, last, height, whole, below: whole - height - list.scrollTop };
  };
  const hasOtherSize = ({ clientHeight, scrollHeight }: HTMLElement) =>
    clientHeight !== placeRef.current.height || scrollHeight !== placeRef.current.whole;
  /** The lowest message in view stays there: the notice of a muted chat or a growing field takes the top ones away. */
  const keepBelow = (list: HTMLElement) => standAt(list, scrollable(list) - placeRef.current.below);

  const comeBack = useEffectEvent(() => {
    const { whole, below } = placeRef.current;
    ref.current!.scrollTop = whole - below - ref.current!.clientHeight;
  });
  useLayoutEffect(() => comeBack(), []);

  const followMessages = useEffectEvent(() => {
    const list = ref.current!;
    const { whole, below, ...before } = placeRef.current;
    const addedAbove = first === before.first ? 0 : list.scrollHeight - whole;
    const follows = below <= NEAR_END;
    if (!follows && last !== before.last) setNews(true);
    standAt(list, follows ? scrollable(list) : list.scrollTop + addedAbove);
  });
  useLayoutEffect(() => followMessages(), [messages, first, last]);

  const followSize = useEffectEvent(() => {
    // The observer's first call tells of no change, and would undo a scroll that hasn't been heard of yet.
    if (hasOtherSize(ref.current!)) keepBelow(ref.current!);
  });
  useEffect(() => {
    const observer = new ResizeObserver(() => followSize());
    observer.observe(ref.current!);
    return () => observer.disconnect();
  }, []);

  const onScroll = () => {
    const list = ref.current!;
    // With another size it was the browser that scrolled, not the reader.
    if (hasOtherSize(list)) return keepBelow(list);
    const below = scrollable(list) - list.scrollTop;
    placeRef.current = { ...placeRef.current, below };
    if (below <= NEAR_END) setNews(false);
    if (scrollable(list) > 0 && list.scrollTop <= 0) onPullFresh?.();
  };
  const followEnd = () => {
    if (ref.current) standAt(ref.current, scrollable(ref.current));
    setNews(false);
  };
  return { ref, hasNews, onScroll, followEnd };
}
