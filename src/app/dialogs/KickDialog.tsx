import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type DialogIdentity, useRoomContext, useUserListContext } from '../../stores';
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

/** Removes somebody from the class: this once, or for a while. */
export const KickDialog = observer(function KickDialog({ id, userUuid }: KickDialogProps) {
  const { roomInfo, kickOutOnce, kickOutBan, removeDialog } = useRoomContext();
  const { userList } = useUserListContext();
  // Who leaves meanwhile is still named.
  const [name] = useState(() => userList.find((user) => user.userUuid === userUuid)?.userName ?? userUuid);
  const [choice, setChoice] = useState<string>('kicked_once');
  const isBan = choice === 'kicked_ban';
  const close = () => removeDialog(id);
  const kick = async () => {
    await (isBan ? kickOutBan : kickOutOnce)(userUuid, roomInfo.roomUuid);
    close();
  };
  return (
    <Modal
      title={transI18n('kick.kick_out_student')}
      width={300}
      onOk={kick}
      onCancel={close}
      footer={[cancelButton(), confirmButton(isBan ? 'danger' : 'primary')]}
    >
      <p className="kick-who">{transI18n('kick.who', { name })}</p>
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
      <p className="kick-ban" role="status">
        {isBan && transI18n('kick.ban_lasts', { name })}
      </p>
    </Modal>
  );
});
