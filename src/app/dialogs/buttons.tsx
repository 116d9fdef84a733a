import { Button, transI18n } from '../../ui-kit';

/** The usual ends of a dialog. */
export const confirmButton = (type: 'primary' | 'danger' = 'primary') => (
  <Button key="ok" action="ok" type={type}>
    {transI18n('toast.confirm')}
  </Button>
);

export const cancelButton = (type: 'secondary' | 'ghost' = 'secondary') => (
  <Button key="cancel" action="cancel" type={type}>
    {transI18n('toast.cancel')}
  </Button>
);
