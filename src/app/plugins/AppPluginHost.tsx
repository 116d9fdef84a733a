import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef } from 'react';
import Draggable from 'react-draggable';
import { redact } from '../../base/redact';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { type AppPlugin, type AppPluginHandlers, useAppPluginContext } from '../../stores';
import { CLASSROOM, Modal } from '../../ui-kit';
import { pluginDependencies as dependencies } from './plugin-dependencies';

interface AppPluginHostProps {
  app: AppPlugin;
  /** Those of this app in the room. Later changes reach it through the room store. */
  properties?: Record<string, unknown>;
}

/** In pixels; the styles keep the window within the classroom from there. */
const FIRST_PLACE = { x: 100, y: 100 };

/** An app is the host page's own code: when it fails, only its own window suffers. */
function attempt({ appIdentifier }: AppPlugin, call: () => void): void {
  try {
    call();
  } catch (error) {
    console.error(`the app ${appIdentifier} failed`, redact(error));
  }
}

const handlersOf = (roomUuid: string, { appIdentifier }: AppPlugin): AppPluginHandlers => ({
  updateRoomProperty: (properties, cause) =>
    eduSDKApi.updateExtAppProperties(roomUuid, appIdentifier, properties, cause),
  deleteRoomProperties: (keys, cause) =>
    eduSDKApi.deleteExtAppProperties(roomUuid, appIdentifier, keys, cause),
});

/** One extension app in a window of its own. */
export const AppPluginHost = observer(function AppPluginHost({ app, properties = {} }: AppPluginHostProps) {
  const { contextInfo, onShutdownAppPlugin } = useAppPluginContext();
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const load = useEffectEvent(() => {
    const { userUuid, userName, userRole, roomName, roomUuid = '', roomType, language } = contextInfo;
    const localUserInfo = { userUuid, userName, roleType: userRole };
    const context = { properties, dependencies, localUserInfo, language };
    const roomInfo = { roomName, roomUuid, roomType };
    app.extAppDidLoad(content.current!, { ...context, roomInfo }, handlersOf(roomUuid, app));
  });
  useEffect(() => {
    attempt(app, load);
    return () => attempt(app, () => app.extAppWillUnload());
  }, [app]);

  return (
    <Draggable nodeRef={frame} handle=".modal-title" defaultPosition={FIRST_PLACE} bounds={CLASSROOM}>
      <div ref={frame} className="app-plugin">
        <Modal title={app.appName} width={app.width} onCancel={() => onShutdownAppPlugin(app.appIdentifier)}>
          <div ref={content} className="foreign" style={{ width: '100%', height: app.height }} />
        </Modal>
      </div>
    </Draggable>
  );
});
