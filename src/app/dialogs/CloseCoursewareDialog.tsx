import { type DialogIdentity, useBoardContext, useGlobalContext } from '../../stores';
import { Modal, transI18n } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';

interface CloseCoursewareDialogProps extends DialogIdentity {
  resourceUuid: string;
}

export function CloseCoursewareDialog({ id, resourceUuid }: CloseCoursewareDialogProps) {
  const { removeDialog } = useGlobalContext();
  const { closeMaterial } = useBoardContext();
  const close = () => removeDialog(id);
  return (
    <Modal
      title={transI18n('toast.close_ppt')}
      width={360}
      onOk={() => {
        closeMaterial(resourceUuid);
        close();
      }}
      onCancel={close}
      footer={[cancelButton(), confirmButton()]}
    >
      {transI18n('toast.sure_close_ppt')}
    </Modal>
  );
}
