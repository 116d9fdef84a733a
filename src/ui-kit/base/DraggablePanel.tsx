import { type ComponentProps, useRef } from 'react';
import Draggable, { type DraggableEvent } from 'react-draggable';
import { isComposing } from '../inputs/is-composing';
import { CLASSROOM } from '../root';

interface DraggablePanelProps extends Omit<ComponentProps<'div'>, 'ref'> {
  isDraggable?: boolean;
  /** Selector of what a drag can't start on, besides buttons and fields. */
  undraggable?: string;
  /** The escape key was pressed. */
  onClose: () => void;
}

/** The scroll bar belongs to the list, and so does a finger that moves over its rows. */
const startsDrag = (event: DraggableEvent) => {
  const target = event.target as Element;
  const isOnBar =
    'offsetX' in event && event.offsetX > target.clientWidth && target.scrollHeight > target.clientHeight;
  const isScroll = 'touches' in event && target.closest('[role="table"]') !== null;
  return isOnBar || isScroll ? false : undefined;
};

/** A dialog with a list, which can be pushed aside to see what lies under it. */
export function DraggablePanel({ isDraggable = true, undraggable, onClose, ...rest }: DraggablePanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  return (
    <Draggable
      nodeRef={panel}
      disabled={!isDraggable}
      cancel={undraggable ? `button, input, ${undraggable}` : 'button, input'}
      bounds={CLASSROOM}
      onStart={startsDrag}
    >
      <div
        role="dialog"
        tabIndex={-1}
        onKeyDown={(event) =>
          event.key === 'Escape' && !event.defaultPrevented && !isComposing(event) && onClose()
        }
        {...rest}
        ref={panel}
      />
    </Draggable>
  );
}
