import { actionBound, computed, makeObservable, observable } from 'mobx';
import { EduVideoSourceType } from '../../session-core';
import type { EduStream } from '../../session-core/room/records';
import type { AppStore } from '../root/app-store';
import type { Device } from './device-error';
import { SceneState } from './state';

/**
 * What people really send. A stream's record says what is wanted on; its owner's page tells the others
 * when there is no such device.
 */
export abstract class SceneSending extends SceneState {
  /**
   * The own one is wanted, and can't be had, or not yet: the browser may still be asking for it. The camera's
   * state is kept by the media store.
   */
  isMicrophoneMissing = false;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      isMicrophoneMissing: observable,
      sentStreams: computed,
      missMicrophone: actionBound,
    });
  }

  /** Without screens. */
  get sentStreams(): EduStream[] {
    return this.streamList.map((stream) => this.asSent(stream));
  }

  /** The same record unless something is missing: rows and tiles know it by that. */
  asSent(stream: EduStream): EduStream {
    if (stream.videoSourceType === EduVideoSourceType.screen) return stream;
    const { userUuid } = stream.userInfo;
    const [lacksCamera, lacksMicrophone] = [
      this.isMissing(userUuid, 'camera'),
      this.isMissing(userUuid, 'microphone'),
    ];
    if (!lacksCamera && !lacksMicrophone) return stream;
    return {
      ...stream,
      hasVideo: !lacksCamera && stream.hasVideo,
      hasAudio: !lacksMicrophone && stream.hasAudio,
    };
  }

  isMissing(userUuid: string, device: Device): boolean {
    if (userUuid === this.userUuid)
      return device === 'camera' ? !this.appStore.mediaStore.device : this.isMicrophoneMissing;
    // Nothing is known of somebody whose page hasn't told.
    const state = this.getUserBy(userUuid)?.userProperties?.[device];
    return state === 0 || state === false;
  }

  missMicrophone(isMissing: boolean): void {
    this.isMicrophoneMissing = isMissing;
  }
}
