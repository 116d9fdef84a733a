import { observer } from 'mobx-react-lite';
import { useAppPluginContext, useBoardContext, useScreenShareContext } from '../../../stores';
import { type CabinetItem, Icon, ToolCabinet, type ToolProps, transI18n } from '../../../ui-kit';
import { logFailure } from '../../log-failure';

/** Screen share, laser pointer and the apps that the host page brought along. */
export const ToolsCabinet = observer(function ToolsCabinet({ hover }: ToolProps) {
  const { currentSelector, startOrStopSharing, setLaserPoint } = useBoardContext();
  const { appPlugins, onLaunchAppPlugin } = useAppPluginContext();
  const { isBoardCovered } = useScreenShareContext();
  const laser = {
    id: 'laser',
    icon: <Icon type="laser-pointer" />,
    name: transI18n('scaffold.laser_pointer'),
  };
  const entries: CabinetItem[] = [
    { id: 'screenShare', icon: <Icon type="share-screen" />, name: transI18n('scaffold.screen_share') },
    // It points at the board, and that is covered then.
    ...(isBoardCovered ? [] : [laser]),
    ...appPlugins.map(({ appIdentifier, appName }) => ({
      id: appIdentifier,
      icon: <Icon type="share-screen" />,
      name: appName,
    })),
  ];
  const open = (id: string) => {
    if (id === 'screenShare') logFailure(startOrStopSharing());
    else if (id === 'laser') setLaserPoint();
    else onLaunchAppPlugin(id);
  };
  return (
    <ToolCabinet
      label={transI18n('scaffold.tools')}
      hover={hover}
      cabinetList={entries}
      activeItem={currentSelector}
      onClick={open}
    />
  );
});
