import { type RefObject, useEffect, useRef } from 'react';
import { CLASSROOM } from '../root';

/** Ms. What closes by the user's own hand gives the focus back to its opener until then. */
const OTHERS_FIRST = 50;

/**
 * For the element of a page that takes the focus when the one that had it is gone: with the page before, or with a
 * tile or a button that went. Who is busy elsewhere, in the page around the classroom as well, stays there.
 */
export function useFocusHome<E extends HTMLElement>(): RefObject<E | null> {
  const ref = useRef<E>(null);
  useEffect(() => {
    let focused: Element | undefined;
    let pending: number | undefined;
    const takeFocus = () => {
      // In a page that nobody has touched yet, none is missed.
      const isTouched = navigator.userActivation?.hasBeenActive ?? true;
      if (isTouched && document.hasFocus() && document.activeElement === document.body)
        ref.current?.focus({ preventScroll: true });
    };
    const follow = ({ target }: Event) => (focused = target as Element);
    const removals = new MutationObserver(() => {
      if (focused?.isConnected !== false) return;
      focused = undefined;
      clearTimeout(pending);
      pending = window.setTimeout(takeFocus, OTHERS_FIRST);
    });
    const classroom = ref.current?.closest(CLASSROOM);
    classroom?.addEventListener('focusin', follow);
    if (classroom) removals.observe(classroom, { childList: true, subtree: true });
    takeFocus();
    return () => {
      clearTimeout(pending);
      removals.disconnect();
      classroom?.removeEventListener('focusin', follow);
    };
  }, []);
  return ref;
}
