import { reaction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { untilHeard } from '../until-heard';
import { pause } from '../wait';
import type { MediaStore } from './index';

/** Ms. A report that nobody answered may still arrive, and the next one has to come after it. */
const STRAGGLING = 5000;

/** The others learn which of the own devices work: what is missing is not on, whatever the room wants. */
export function reportDevices(store: MediaStore): void {
  const { roomStore, sceneStore } = store.appStore;
  const read = () => {
    const { roomUuid, userUuid } = store.appStore.roomInfo;
    const devices = [store.device, sceneStore.isMicrophoneMissing];
    return JSON.stringify([roomUuid, userUuid, devices, roomStore.roomJoined]);
  };
  let telling: Promise<void> = Promise.resolve();
  reaction(read, (state) => {
    // On the way out nobody needs to hear.
    const isDue = () => roomStore.roomJoined && sceneStore.joiningRTC && state === read();
    // One report after the other: the last one has to arrive last.
    telling = telling.then(() => (isDue() ? untilHeard(() => report(store), isDue) : undefined));
  });
}

async function report({ appStore, device: state }: MediaStore): Promise<void> {
  const { roomUuid, userUuid } = appStore.roomInfo;
  const microphone = appStore.sceneStore.isMicrophoneMissing ? 0 : 1;
  if (!state) BizLogger.info('[CAMERA] report camera device not working');
  try {
    await eduSDKApi.reportCameraState({ roomUuid, userUuid, state, microphone });
  } catch (error) {
    BizLogger.warn('[demo] action in report native device camera state failed, reason: ', error);
    await pause(STRAGGLING);
    throw error;
  }
}
