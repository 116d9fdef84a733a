import { FocusScope } from 'radix-ui/internal';
import { Children, type ReactNode, useEffect, useState } from 'react';
import { CLASSROOM, LayerContainer } from '../root';

/** The page around the classroom has the keyboard: no dialog takes it from there. */
function hostHasFocus(): boolean {
  const { activeElement, body } = document;
  return activeElement !== null && activeElement !== body && !activeElement.closest(CLASSROOM);
}

const focusDialogIn = (place: Element | null) =>
  place?.querySelector<HTMLElement>('[role="dialog"]')?.focus();

/** One dialog: the tab key goes round in it, and in the lists and popovers that it opens. */
function DialogPlace({ children }: { children: ReactNode }) {
  const [place, setPlace] = useState<HTMLElement | null>(null);
  const takeFocus = (event: Event) => {
    event.preventDefault();
    if (!hostHasFocus()) focusDialogIn(event.target as Element);
  };
  const returnFocus = (event: Event) => {
    if (hostHasFocus()) event.preventDefault();
  };
  return (
    <FocusScope.Root asChild loop onMountAutoFocus={takeFocus} onUnmountAutoFocus={returnFocus}>
      <div ref={setPlace} className="modal-place">
        <LayerContainer value={place}>{children}</LayerContainer>
      </div>
    </FocusScope.Root>
  );
}

/** The focus goes to the top dialog when it lands behind that, or is lost with a control that has gone. */
function keepFocusOnTop(mask: HTMLElement | null): (() => void) | undefined {
  if (!mask) return undefined;
  const classroom = mask.closest(CLASSROOM);
  let focused: Element | undefined;
  const onFocus = ({ target }: Event) => {
    const top = mask.lastElementChild;
    focused = target as Element;
    if (focused === top || !top?.contains(focused)) focusDialogIn(top);
  };
  const removals = new MutationObserver(() => {
    if (focused?.isConnected === false && document.activeElement === document.body)
      focusDialogIn(mask.lastElementChild);
  });
  removals.observe(mask, { childList: true, subtree: true });
  classroom?.addEventListener('focusin', onFocus);
  return () => {
    removals.disconnect();
    classroom?.removeEventListener('focusin', onFocus);
  };
}

/** Each dialog gives the focus back to where it was, but that place is gone where one dialog replaced another. */
function Mask({ children }: { children: ReactNode }) {
  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  useEffect(
    () => () => {
      if (!hostHasFocus()) opener?.focus({ preventScroll: true });
    },
    [opener],
  );
  return (
    <div ref={keepFocusOnTop} className="modal-mask">
      {children}
    </div>
  );
}

/** Darkens the classroom and puts each child, a dialog, in its middle, the last one on top. Without any it is gone. */
export function ModalMask({ children }: { children?: ReactNode }) {
  const places = Children.map(children, (dialog) => dialog && <DialogPlace>{dialog}</DialogPlace>);
  return places?.length ? <Mask>{places}</Mask> : null;
}
