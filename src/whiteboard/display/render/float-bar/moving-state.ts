import { useEffect, useRef, useState } from 'react';
import { steadyNow } from '../../../../base/steady-now';
import type { Rectangle } from '../../../primitives';

/** Ms without a move after which the bar comes back. */
const REST_MS = 160;

/** Ms in which a move is the bar's own doing, and no reason to hide it. */
const MASK_MS = 400;

/** Hides the bar while its target moves: it would run along under the pointer. */
export function useMovingState({ originX, originY, width, height }: Rectangle) {
  const [isMoving, setMoving] = useState(false);
  const maskedUntil = useRef(0);
  const isFirst = useRef(true);
  useEffect(() => {
    if (isFirst.current) {
      isFirst.current = false;
      return undefined;
    }
    if (steadyNow() < maskedUntil.current) return undefined;
    setMoving(true);
    const timer = setTimeout(() => setMoving(false), REST_MS);
    return () => clearTimeout(timer);
  }, [originX, originY, width, height]);
  const maskHideFloatBarSometime = () => void (maskedUntil.current = steadyNow() + MASK_MS);
  return { isMoving, maskHideFloatBarSometime };
}
