import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { skip } from 'rxjs';
import { redact } from '../../base/redact';
import { type AddDialog, type DialogEntry, type DialogEvent, useGlobalContext } from '../../stores';
import { ModalMask } from '../../ui-kit';
import { GenericErrorDialog } from './GenericErrorDialog';
import { KickedEndDialog, KickEndDialog, RoomEndDialog } from './QuitDialogs';
import { LeavingDialog } from './LeavingDialog';
import { ScreenShareDialog } from './ScreenShareDialog';

/** The dialogs that the stores ask for by name. */
function openFor({ eventName, props }: DialogEvent, addDialog: AddDialog): void {
  if (eventName === 'screen-share') addDialog(ScreenShareDialog);
  if (eventName === 'kicked-end') addDialog(KickedEndDialog);
  if (eventName === 'room-end-notice') addDialog(RoomEndDialog);
  if (eventName === 'kick-end') addDialog(KickEndDialog);
  if (eventName === 'leaving') addDialog(LeavingDialog);
  if (eventName === 'generic-error-dialog' && props) addDialog(GenericErrorDialog, { ...props });
}

/** Two dialogs may have one id: then they also close together. */
const keyOf = (queue: DialogEntry[], { id }: DialogEntry, index: number) =>
  `${id} ${queue.slice(0, index).filter((other) => other.id === id).length}`;

export const DialogContainer = observer(function DialogContainer() {
  const { dialogQueue, dialogEventObserver, addDialog } = useGlobalContext();
  useEffect(() => {
    // The subject begins with its last record, whose time is over.
    const events = dialogEventObserver.pipe(skip(1)).subscribe((event) => {
      console.log('dialogEventObserver # evt ', redact(event));
      openFor(event, addDialog);
    });
    return () => events.unsubscribe();
  }, [dialogEventObserver, addDialog]);
  return (
    <ModalMask>
      {dialogQueue.map((entry, index) => {
        const { component: Dialog, props, id } = entry;
        return <Dialog key={keyOf(dialogQueue, entry, index)} {...props} id={id} />;
      })}
    </ModalMask>
  );
});
