import type { DialogIdentity } from '../../stores';
import { Modal, transI18n } from '../../ui-kit';
import { confirmButton } from './buttons';
import { useLeaving } from './useLeaving';

/** The class is over for this user already; the dialog says why. */
function QuitDialog({ id, text }: DialogIdentity & { text: string }) {
  const leave = useLeaving(id);
  return (
    <Modal
      title={transI18n('toast.leave_room')}
      width={360}
      onOk={leave}
      onCancel={leave}
      footer={[confirmButton()]}
    >
      {transI18n(text)}
    </Modal>
  );
}

/** The teacher removed the user. */
export const KickedEndDialog = ({ id }: DialogIdentity) => (
  <QuitDialog id={id} text="toast.kick_by_teacher" />
);

/** The same account logged in elsewhere. */
export const KickEndDialog = ({ id }: DialogIdentity) => (
  <QuitDialog id={id} text="toast.classroom_remote_join" />
);

export const RoomEndDialog = ({ id }: DialogIdentity) => <QuitDialog id={id} text="error.class_end" />;
