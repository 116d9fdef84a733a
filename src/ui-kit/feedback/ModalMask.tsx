import { FocusScope } from 'radix-ui/internal';
import { Children, type ReactNode, useEffect, useState } from 'react';
import { LayerContainer } from '../root';

/** One dialog: the keyboard stays in it, and so do the lists and popovers that it opens. */
function DialogPlace({ children }: { children: ReactNode }) {
  const [place, setPlace] = useState<HTMLElement | null>(null);
  const focusDialog = (event: Event) => {
    event.preventDefault();
    (event.target as HTMLElement).querySelector<HTMLElement>('[role="dialog"]')?.focus();
  };
  return (
    <FocusScope.Root asChild trapped loop onMountAutoFocus={focusDialog}>
      <div ref={setPlace} className="modal-place">
        <LayerContainer value={place}>{children}</LayerContainer>
      </div>
    </FocusScope.Root>
  );
}

/** Each dialog gives the focus back to where it was, but that place is gone where one dialog replaced another. */
function Mask({ children }: { children: ReactNode }) {
  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  useEffect(() => () => opener?.focus(), [opener]);
  return <div className="modal-mask">{children}</div>;
}

/** Darkens the page and puts each child, a dialog, in its middle, the last one on top. Without any it is gone. */
export function ModalMask({ children }: { children?: ReactNode }) {
  const places = Children.map(children, (dialog) => dialog && <DialogPlace>{dialog}</DialogPlace>);
  return places?.length ? <Mask>{places}</Mask> : null;
}
