import type { ReactNode } from 'react';
import { type DialogIdentity, useGlobalContext } from '../../stores';
import { Modal } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';

interface QuestionProps extends DialogIdentity {
  title: string;
  onOk: () => void;
  children: ReactNode;
}

export function Question({ id, title, onOk, children }: QuestionProps) {
  const { removeDialog } = useGlobalContext();
  const close = () => removeDialog(id);
  return (
    <Modal
      title={title}
      width={360}
      onOk={() => {
        onOk();
        close();
      }}
      onCancel={close}
      footer={[cancelButton(), confirmButton()]}
    >
      {children}
    </Modal>
  );
}
