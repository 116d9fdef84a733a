import { Loading, Modal, transI18n } from '../../ui-kit';

/** On a dead line the services are waited for; it goes with the classroom. */
export const LeavingDialog = () => (
  <Modal title={transI18n('toast.leave_room')} width={360} closable={false}>
    <Loading loadingText={transI18n('toast.leaving')} />
  </Modal>
);
