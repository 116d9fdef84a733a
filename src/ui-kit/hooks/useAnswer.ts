import { useState } from 'react';

/**
 * For a control whose click asks for something: while the answer, the promise that `onClick` gives, is awaited, it
 * says so and takes no further click. A second one would ask for the opposite, or for the same twice.
 */
export function useAnswer<Event>(onClick?: (event: Event) => unknown) {
  const [isWaiting, setWaiting] = useState(false);
  const click = (event: Event): void => {
    const answer = isWaiting ? undefined : onClick?.(event);
    if (!(answer instanceof Promise)) return;
    setWaiting(true);
    const end = () => setWaiting(false);
    answer.then(end, end);
  };
  return { 'aria-busy': isWaiting || undefined, onClick: onClick && click };
}
