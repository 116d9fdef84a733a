import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { type DialogIdentity, useGlobalContext, useRecordingContext } from '../../stores';
import { Modal, transI18n } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';

interface RecordDialogProps extends DialogIdentity {
  /** The class is being recorded now, so the question is whether to stop. */
  starting: boolean;
}

export const RecordDialog = observer(function RecordDialog({ id, starting }: RecordDialogProps) {
  const { startRecording, stopRecording } = useRecordingContext();
  const { addToast, removeDialog } = useGlobalContext();
  const texts = starting ? 'toast.stop_recording' : 'toast.start_recording';
  const close = () => removeDialog(id);
  useEffect(() => console.log('Record isRecording ', starting), [starting]);

  const confirm = async () => {
    try {
      await (starting ? stopRecording() : startRecording());
      addToast(transI18n(`${texts}.success`), 'success');
    } finally {
      close();
    }
  };
  return (
    <Modal
      title={transI18n(`${texts}.title`)}
      width={360}
      onOk={confirm}
      onCancel={close}
      footer={[cancelButton('ghost'), confirmButton()]}
    >
      {transI18n(`${texts}.body`)}
    </Modal>
  );
});
