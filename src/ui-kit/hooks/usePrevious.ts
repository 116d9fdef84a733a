import { useEffect, useRef } from 'react';

/** The value of the render before this one; at first the present value. */
export function usePrevious<T>(value: T): T {
  const previous = useRef(value);
  useEffect(() => {
    previous.current = value;
  });
  // oxlint-disable-next-line react/refs -- state would draw again, and that drawing would be the previous one
  return previous.current;
}
