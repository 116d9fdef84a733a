import { useEffect, useRef, useState } from 'react';
import type { LayerState } from './Layer';

export interface HoverOpenOptions {
  trigger?: 'hover' | 'click';
  /** Given when the caller holds the open state. */
  visible?: boolean;
  onVisibleChange?: (visible: boolean) => void;
  /** Seconds under the pointer before it opens. */
  mouseEnterDelay?: number;
  /** Seconds that the pointer may be away, on its way from the anchor to the layer, before it closes. */
  mouseLeaveDelay?: number;
}

/** The open state of a layer that follows the pointer. Without content it never opens. */
export function useHoverOpen(options: HoverOpenOptions, hasContent = true): LayerState {
  const {
    trigger = 'hover',
    visible,
    onVisibleChange,
    mouseEnterDelay = 0.1,
    mouseLeaveDelay = 0.1,
  } = options;
  const [own, setOwn] = useState(false);
  const open = visible ?? own;
  const pending = useRef<number>(undefined);
  const stay = () => clearTimeout(pending.current);
  useEffect(() => stay, []);

  const setOpen = (next: boolean) => {
    stay();
    if (next === open) return;
    setOwn(next);
    onVisibleChange?.(next);
  };
  const setOpenIn = (next: boolean, seconds: number) => {
    stay();
    if (next !== open && trigger === 'hover')
      pending.current = window.setTimeout(setOpen, seconds * 1000, next);
  };
  return {
    open: open && hasContent,
    setOpen,
    stay,
    enter: () => setOpenIn(true, mouseEnterDelay),
    leave: () => setOpenIn(false, mouseLeaveDelay),
  };
}
