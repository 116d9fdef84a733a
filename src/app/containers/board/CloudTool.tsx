import { Icon, IconButton, transI18n } from '../../../ui-kit';

/** The place of the cloud disk, which can't be opened yet. */
export const CloudTool = () => (
  <IconButton
    className="tool"
    icon={<Icon type="cloud" />}
    label={transI18n('scaffold.cloud_storage')}
    disabled
  />
);
