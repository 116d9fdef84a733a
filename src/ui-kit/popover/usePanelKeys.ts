import { type KeyboardEvent, type MouseEvent, useRef } from 'react';
import { isTouch, type LayerState } from './Layer';

const CONTROLS = 'button:not(:disabled), input:not(:disabled), [tabindex="0"]';

/** The keys that go in. Buttons turn the last two into clicks themselves. */
const goesInBy = ({ key, currentTarget }: KeyboardEvent) =>
  key === 'ArrowDown' || (currentTarget.tagName !== 'BUTTON' && (key === 'Enter' || key === ' '));

/**
 * The way into a panel without a hovering pointer: a click by keyboard or the arrow down key opens it and goes
 * in, a tap only opens it.
 */
export function usePanelKeys({ open, setOpen }: LayerState, opensByClick: boolean) {
  const goesIn = useRef(false);
  const enter = () => {
    goesIn.current = true;
    setOpen(true);
  };
  return {
    onPlaced: (panel: HTMLElement) => {
      if (goesIn.current) panel.querySelector<HTMLElement>(CONTROLS)?.focus({ preventScroll: true });
      goesIn.current = false;
    },
    anchor: {
      onClick: ({ detail, nativeEvent }: MouseEvent<HTMLElement>) => {
        // Only a keyboard clicks without a count.
        if (detail === 0) enter();
        else if (opensByClick) setOpen(!open);
        else if (isTouch(nativeEvent as PointerEvent)) setOpen(true);
      },
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
        if (!goesInBy(event) || event.target !== event.currentTarget) return;
        event.preventDefault();
        enter();
      },
    },
  };
}
