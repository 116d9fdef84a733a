import { Portal, Slot } from 'radix-ui';
import { DismissableLayer, Popper, Presence } from 'radix-ui/internal';
import {
  type CSSProperties,
  type ReactElement,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useLayerContainer, useRoomForm } from '../root';
import { anchoring, DISTANCE, type Placement } from './placement';

/** Whether it is open, and what the pointer means to it. */
export interface LayerState {
  open: boolean;
  setOpen(open: boolean): void;
  enter(): void;
  stay(): void;
  leave(): void;
}

interface LayerProps {
  state: LayerState;
  placement: Placement;
  className: string;
  style?: CSSProperties;
  role?: 'tooltip';
  /** Takes a ref and handlers; what the layer's owner doesn't use itself goes to it too. */
  anchor: ReactElement;
  anchorProps?: Slot.SlotProps;
  onPlaced?: (content: HTMLElement) => void;
  children: ReactNode;
}

/** A finger doesn't hover, and a pen is lifted on its way from a control to its panel. */
export const isTouch = ({ pointerType }: { pointerType: string }) =>
  pointerType === 'touch' || pointerType === 'pen';

/** What opens beside its anchor: the ground of tooltips, popovers and lists. */
export function Layer(props: LayerProps) {
  const { state, anchor, anchorProps, placement, onPlaced } = props;
  const anchorElement = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const container = useLayerContainer();
  const isUpright = useRoomForm() === 'upright';
  const hidesAnchor = placement === 'within';
  const closeFromOutside = ({ target }: Event) => {
    if (!anchorElement.current?.contains(target as Node)) state.setOpen(false);
  };
  /** Of a tooltip and the dialog under it, the user means the dialog. */
  const closeByKey = (event: Event) => {
    if (props.role !== 'tooltip') event.preventDefault();
    state.setOpen(false);
  };
  // The focus would be lost with the element that has it.
  useLayoutEffect(() => {
    if (!state.open && content.current?.contains(document.activeElement)) anchorElement.current?.focus();
  }, [state.open]);
  const [anchorHeight, setAnchorHeight] = useState(0);
  useLayoutEffect(() => {
    // Any other placement needs no measure, and so no second drawing.
    if (state.open && placement === 'within') setAnchorHeight(anchorElement.current!.offsetHeight);
  }, [state.open, placement]);
  const reportPlace = () => {
    if (content.current) onPlaced?.(content.current);
  };
  // One that was still closing is in its place already.
  useLayoutEffect(() => {
    if (state.open) reportPlace();
  });
  return (
    <Popper.Root>
      <Popper.Anchor
        asChild
        ref={anchorElement}
        onPointerEnter={(event) => !isTouch(event) && state.enter()}
        onPointerLeave={(event) => !isTouch(event) && state.leave()}
      >
        <Slot.Root {...anchorProps}>{anchor}</Slot.Root>
      </Popper.Anchor>
      <Presence.Root present={state.open}>
        <Portal.Root asChild container={container}>
          <DismissableLayer.Root asChild onInteractOutside={closeFromOutside} onEscapeKeyDown={closeByKey}>
            <Popper.Content
              {...anchoring(placement, isUpright, anchorHeight)}
              ref={content}
              collisionBoundary={container?.closest('.bounded') ?? []}
              collisionPadding={DISTANCE}
              onPlaced={reportPlace}
              role={props.role}
              className={props.className}
              style={props.style}
              data-state={state.open ? 'open' : 'closed'}
              onPointerEnter={state.stay}
              onPointerLeave={(event) => (!isTouch(event) || hidesAnchor) && state.leave()}
              // The tooltip of the control with the focus lies on top, and would keep the key to itself.
              onKeyDown={(event) => {
                if (event.key !== 'Escape') return;
                event.preventDefault();
                state.setOpen(false);
              }}
            >
              {props.children}
            </Popper.Content>
          </DismissableLayer.Root>
        </Portal.Root>
      </Presence.Root>
    </Popper.Root>
  );
}
