import type { GenericError } from '../../session-core';
import type { DialogIdentity } from '../../stores';
import { Modal } from '../../ui-kit';
import { confirmButton } from './buttons';
import { getErrorText, getErrorTitle } from './error-text';
import { useLeaving } from './useLeaving';

interface GenericErrorDialogProps extends DialogIdentity {
  error: GenericError;
}

/** Says why the class can't be entered, or can't go on. There is nothing left to do but to leave. */
export function GenericErrorDialog({ id, error }: GenericErrorDialogProps) {
  const leave = useLeaving(id);
  return (
    <Modal title={getErrorTitle(error)} width={360} onOk={leave} onCancel={leave} footer={[confirmButton()]}>
      {getErrorText(error)}
    </Modal>
  );
}
