import { reaction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { isLastingRefusal } from '../room/failures';
import { pause } from '../wait';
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
    let failures = 0;
    while (roomStore.roomJoined && sceneStore.joiningRTC && told !== read()) {
      const state = read();
      // Where the answer is lost, the service may have heard it all the same.
      told = '';
      const failure = await report(store);
      if (!failure || isLastingRefusal(failure, ++failures)) told = state;
      else await pause(RETRY_MS);
    }
    isTelling = false;
  };
  reaction(read, () => void tell());
}

/** Resolves with what went wrong, if anything did. */
async function report({ appStore, device: state }: MediaStore): Promise<unknown> {
  const { roomUuid, userUuid } = appStore.roomInfo;
  const microphone = appStore.sceneStore.isMicrophoneMissing ? 0 : 1;
  if (!state) BizLogger.info('[CAMERA] report camera device not working');
  try {
    await eduSDKApi.reportCameraState({ roomUuid, userUuid, state, microphone });
    return undefined;
  } catch (error) {
    BizLogger.warn('[demo] action in report native device camera state failed, reason: ', error);
    return error;
  }
}
