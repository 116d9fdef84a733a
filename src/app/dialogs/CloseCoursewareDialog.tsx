import { type DialogIdentity, useBoardContext } from '../../stores';
import { transI18n } from '../../ui-kit';
import { Question } from './Question';

interface CloseCoursewareDialogProps extends DialogIdentity {
  resourceUuid: string;
}

export function CloseCoursewareDialog({ id, resourceUuid }: CloseCoursewareDialogProps) {
  const { closeMaterial } = useBoardContext();
  return (
    <Question id={id} title={transI18n('toast.close_ppt')} onOk={() => closeMaterial(resourceUuid)}>
      {transI18n('toast.sure_close_ppt')}
    </Question>
  );
}
