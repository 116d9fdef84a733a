import { type DialogIdentity, useRoomContext } from '../../stores';
import { Modal, transI18n } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';
import { useLeaving } from './useLeaving';

export function ExitDialog({ id }: DialogIdentity) {
  const { removeDialog } = useRoomContext();
  const leave = useLeaving(id);
  return (
    <Modal
      title={transI18n('toast.leave_room')}
      width={360}
      onOk={leave}
      onCancel={() => removeDialog(id)}
      footer={[cancelButton(), confirmButton()]}
    >
      {transI18n('toast.quit_room')}
    </Modal>
  );
}
