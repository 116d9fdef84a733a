import { createContext, type HTMLAttributes, use, useState } from 'react';
import { classNames } from './class-names';
import { type RoomForm, useRoomToken } from './hooks/useRoomToken';

export const LayerContainer = createContext<HTMLElement | null>(null);

/** Finds the classroom's element, within which windows can be dragged. Notices on the page have one of their own. */
export const CLASSROOM = '.orvana-classroom:not(.notice)';

/** Where popovers and lists are put: inside the classroom's root, as the styles end there. */
export const useLayerContainer = () => use(LayerContainer);

const Form = createContext<RoomForm>('wide');

export const useRoomForm = () => use(Form);

/** The element under which all tokens and rules of the kit hold. The board takes keys only while the user is in it. */
export function ClassroomRoot({ className, children, ...rest }: HTMLAttributes<HTMLDivElement>) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const form = useRoomToken(element);
  return (
    <div {...rest} data-board-scope ref={setElement} className={classNames('orvana-classroom', className)}>
      <LayerContainer value={element}>
        <Form value={form}>{children}</Form>
      </LayerContainer>
    </div>
  );
}
