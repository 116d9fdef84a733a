import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type DialogIdentity, useRoomContext } from '../../stores';
import { Modal, transI18n } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';

const CHOICES = [
  { value: 'kicked_once', label: 'radio.kicked_once' },
  { value: 'kicked_ban', label: 'radio.ban' },
] as const;

interface KickDialogProps extends DialogIdentity {
  userUuid: string;
  roomUuid: string;
}

/** Removes somebody from the class: this once, or for good. */
export const KickDialog = observer(function KickDialog({ id, userUuid }: KickDialogProps) {
  const { roomInfo, kickOutOnce, kickOutBan, removeDialog } = useRoomContext();
  const [choice, setChoice] = useState<string>('kicked_once');
  const close = () => removeDialog(id);
  const kick = async () => {
    const remove = choice === 'kicked_ban' ? kickOutBan : kickOutOnce;
    await remove(userUuid, roomInfo.roomUuid);
    close();
  };
  return (
    <Modal
      title={transI18n('kick.kick_out_student')}
      width={300}
      onOk={kick}
      onCancel={close}
      footer={[cancelButton(), confirmButton()]}
    >
      <div role="radiogroup" aria-label={transI18n('kick.kick_out_student')} className="kick-choices">
        {CHOICES.map(({ value, label }) => (
          <label key={value}>
            <input
              type="radio"
              className="form-radio"
              name={`kick ${id}`}
              value={value}
              checked={choice === value}
              onChange={() => setChoice(value)}
            />
            {transI18n(label)}
          </label>
        ))}
      </div>
    </Modal>
  );
});
