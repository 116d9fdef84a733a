import { useEffect, useEffectEvent, useRef } from 'react';
import { useChatContext } from '../../stores';
import { logFailure } from '../log-failure';

/** In place of the next page's id once there is none. */
const LAST = 'last';

/** Fetches one older page of the chat with each call, until there are none. A failure ends it as well. */
export function useChatHistory(): () => Promise<void> {
  const { getHistoryChatMessage, hasHistory } = useChatContext();
  const nextId = useRef<number | string>('');
  const isLoading = useRef(false);
  const pull = async () => {
    if (nextId.current === LAST || isLoading.current) return;
    isLoading.current = true;
    const page = await getHistoryChatMessage({ nextId: nextId.current, sort: 0 });
    nextId.current = page?.nextId || LAST;
    isLoading.current = false;
  };
  // The list begins empty, and so can't be scrolled to its top: the first page comes unasked.
  const pullFirst = useEffectEvent(() => logFailure(pull()));
  useEffect(() => {
    if (hasHistory) pullFirst();
  }, [hasHistory]);
  return pull;
}
