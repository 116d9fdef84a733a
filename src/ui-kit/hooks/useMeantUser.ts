import { type MouseEvent, useRef } from 'react';

/** For lists whose rows a click moves: another one at the same place soon after doesn't mean whoever is there now. */
export function useMeantUser() {
  const last = useRef({ user: '', x: 0, y: 0, at: -Infinity });
  return (event: MouseEvent, user: string): void => {
    const { clientX: x, clientY: y, timeStamp: at } = event;
    const { current: before } = last;
    const isAgain = at - before.at < 1000 && Math.hypot(x - before.x, y - before.y) < 16;
    // Only a keyboard clicks without a count, and the focus goes with its row.
    if (event.detail && isAgain && user !== before.user) event.stopPropagation();
    else last.current = { user, x, y, at };
  };
}
