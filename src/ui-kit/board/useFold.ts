import { useEffect, useRef, useState } from 'react';

/** Milliseconds into the slide of 500 at which the bar is out of sight, and its content changes. */
const OUT_OF_SIGHT = 300;

export function useFold(defaultOpened: boolean, onOpenedChange?: (opened: boolean) => void) {
  const [isOpened, setOpened] = useState(defaultOpened);
  const [slide, setSlide] = useState<'hide' | 'show'>();
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const toggle = () => {
    setSlide(isOpened ? 'hide' : 'show');
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => {
      setOpened(!isOpened);
      onOpenedChange?.(!isOpened);
    }, OUT_OF_SIGHT);
  };
  return { isOpened, slide, toggle };
}
