import { FocusScope } from 'radix-ui/internal';
import { Children, type ReactNode, useState } from 'react';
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

/** Darkens the page and puts each child, a dialog, in its middle, the last one on top. Without any it is gone. */
export function ModalMask({ children }: { children?: ReactNode }) {
  const places = Children.map(children, (dialog) => dialog && <DialogPlace>{dialog}</DialogPlace>);
  return places?.length ? <div className="modal-mask">{places}</div> : null;
}
