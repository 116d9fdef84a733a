import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { growingPause } from '../../base/growing-pause';
import { useChatContext } from '../../stores';
import { logFailure } from '../log-failure';

/** In place of the next page's id once there is none. */
const LAST = 'last';
/** Ms. */
const PAUSE = { first: 2000, longest: 15_000 };

/** Fetches one older page of the chat with each call, until there are none. What fails is tried again. */
export function useChatHistory(): () => Promise<void> {
  const { getHistoryChatMessage, takeHistory, hasHistory } = useChatContext();
  const nextId = useRef<number | string>('');
  const isLoading = useRef(false);
  const [failures, setFailures] = useState(0);
  const pull = async () => {
    if (nextId.current === LAST || isLoading.current) return;
    isLoading.current = true;
    const wanted = { nextId: nextId.current, sort: 0 } as const;
    // The user hears of the first failure only.
    const page = await (failures
      ? takeHistory(wanted).catch(() => undefined)
      : getHistoryChatMessage(wanted));
    isLoading.current = false;
    if (page) nextId.current = page.nextId || LAST;
    setFailures(page ? 0 : failures + 1);
  };
  const pullUnasked = useEffectEvent(() => logFailure(pull()));
  // The list begins empty, and so can't be scrolled to its top.
  useEffect(() => {
    if (hasHistory) pullUnasked();
  }, [hasHistory]);
  useEffect(() => {
    if (!failures) return undefined;
    const timer = setTimeout(pullUnasked, growingPause(failures, PAUSE));
    return () => clearTimeout(timer);
  }, [failures]);
  return pull;
}
