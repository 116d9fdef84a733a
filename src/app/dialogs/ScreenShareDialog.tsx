import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import {
  type DialogIdentity,
  type ShareWindowItem,
  useRoomContext,
  useScreenShareContext,
} from '../../stores';
import { Modal, ScreenShare, transI18n } from '../../ui-kit';
import { cancelButton, confirmButton } from './buttons';

type WindowId = ShareWindowItem['id'];

interface ScreenShareWindowPickerProps {
  windowId?: WindowId;
  setWindowId: (id: WindowId) => void;
}

const ScreenShareWindowPicker = observer(function ScreenShareWindowPicker({
  windowId,
  setWindowId,
}: ScreenShareWindowPickerProps) {
  const { nativeAppWindowItems } = useScreenShareContext();
  const choose = (chosen: string) => {
    const item = nativeAppWindowItems.find(({ id }) => String(id) === chosen);
    if (item) setWindowId(item.id);
  };
  return (
    <ScreenShare
      screenShareTitle="screen share"
      windowItems={nativeAppWindowItems.map((item) => ({ ...item, id: String(item.id) }))}
      currentActiveId={String(windowId)}
      onActiveItem={choose}
    />
  );
});

/** The desktop setting has no picker of its own, as browsers do. */
export const ScreenShareDialog = observer(function ScreenShareDialog({ id }: DialogIdentity) {
  const { removeDialog, startNativeScreenShareBy } = useRoomContext();
  const { nativeAppWindowItems } = useScreenShareContext();
  const [windowId, setWindowId] = useState(nativeAppWindowItems[0]?.id);
  const share = async () => {
    if (windowId === undefined) return;
    await startNativeScreenShareBy(windowId);
    removeDialog(id);
  };
  return (
    <Modal
      title={transI18n('toast.screen_share')}
      width={450}
      onOk={share}
      onCancel={() => removeDialog(id)}
      footer={[cancelButton(), confirmButton()]}
    >
      <ScreenShareWindowPicker windowId={windowId} setWindowId={setWindowId} />
    </Modal>
  );
});
