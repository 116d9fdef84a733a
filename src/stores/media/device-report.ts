import { reaction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { isRefusal } from '../room/failures';
import type { MediaStore } from './index';

/** Ms. The others would go on seeing a wrong word about a camera that works. */
const RETRY_MS = 5000;

/** The others learn which of the own devices work: what is missing is not on, whatever the room wants. */
export function reportDevices(store: MediaStore): void {
  const { roomStore, sceneStore } = store.appStore;
  const read = () => {
    const { roomUuid, userUuid } = store.appStore.roomInfo;
    const devices = [store.device, sceneStore.isMicrophoneMissing];
    return JSON.stringify([roomUuid, userUuid, devices, roomStore.roomJoined]);
  };
  let told = '';
  let isTelling = false;
  /** One report after the other, until the last one has arrived. On the way out nobody needs to hear. */
  const tell = async (): Promise<void> => {
    if (isTelling) return;
    isTelling = true;
    while (roomStore.roomJoined && sceneStore.joiningRTC && told !== read()) {
      const state = read();
      if (await report(store)) told = state;
      else await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
    isTelling = false;
  };
  reaction(read, () => void tell());
}

/** False when it has to be said again. */
async function report({ appStore, device: state }: MediaStore): Promise<boolean> {
  const { roomUuid, userUuid } = appStore.roomInfo;
  const microphone = appStore.sceneStore.isMicrophoneMissing ? 0 : 1;
  if (!state) BizLogger.info('[CAMERA] report camera device not working');
  try {
    await eduSDKApi.reportCameraState({ roomUuid, userUuid, state, microphone });
    return true;
  } catch (error) {
    BizLogger.warn('[demo] action in report native device camera state failed, reason: ', error);
    return isRefusal(error);
  }
}
