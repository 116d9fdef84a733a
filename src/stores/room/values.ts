import { computed, makeObservable, observable, observableRef } from 'mobx';
import { type EduManager, EduRoleTypeEnum } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import type { EncoderConfig } from '../../session-core/media/options';
import type { RoomPropertyRecord } from '../../session-core/room/records';
import { IntervalHost } from '../interval-host';
import type { MediaStore } from '../media';
import type { AppStore } from '../root/app-store';
import type { RoomInfo } from '../root/params';
import type { SceneStore } from '../scene';
import { ClassRecord } from './class-record';

const INITIAL_PROPERTIES: RoomPropertyRecord = {
  board: { info: { boardAppId: '', boardId: '', boardToken: '' } },
  record: { state: 0, roomType: 0 },
  state: 0,
  reward: { room: 0, config: { roomLimit: 0 } },
  students: {},
};

/** Where the room store stands: its neighbours, the local user's part, and the room's properties. */
export abstract class RoomValues extends IntervalHost {
  readonly record = new ClassRecord();
  /** Kept as it comes: a change is known by its record being another one. */
  roomProperties: RoomPropertyRecord = INITIAL_PROPERTIES;
  joined = false;
  /** The class was joined, media included. */
  roomJoined = false;
  /** Who is in the room is known from "inside" on; the join goes on with the devices. */
  stage: 'outside' | 'entering' | 'inside' = 'outside';
  /** The messaging line is away, or what was missed meanwhile is still being fetched. */
  isLineAway = false;
  /** The service doesn't tell what is new in the room. */
  isBehind = false;
  /** The room can be seen, but the user isn't in it yet: nothing that he does would be heard. */
  isEntryLate = false;

  constructor(readonly appStore: AppStore) {
    super();
    makeObservable(this, {
      roomProperties: observableRef,
      joined: observable,
      roomJoined: observable,
      stage: observable,
      isLineAway: observable,
      isBehind: observable,
      isEntryLate: observable,
      isTeacher: computed,
      isAssistant: computed,
    });
  }

  /** The class goes on without the user, or he sees what it was. */
  get isReconnecting(): boolean {
    return this.isLineAway || this.isBehind || this.isEntryLate;
  }

  get eduManager(): EduManager {
    return this.appStore.eduManager;
  }

  get sceneStore(): SceneStore {
    return this.appStore.sceneStore;
  }

  get mediaStore(): MediaStore {
    return this.appStore.mediaStore;
  }

  get roomInfo(): RoomInfo {
    return this.appStore.roomInfo;
  }

  get userUuid(): string {
    return this.appStore.userUuid;
  }

  get videoEncoderConfiguration(): EncoderConfig {
    return this.sceneStore.videoEncoderConfiguration;
  }

  /** Also for an assistant, as `isHost` elsewhere: callers know it by this name. */
  get isTeacher(): boolean {
    return isHostRole(this.roomInfo.userRole);
  }

  get isAssistant(): boolean {
    return this.roomInfo.userRole === EduRoleTypeEnum.assistant;
  }

  protected forgetClass(): void {
    this.roomProperties = INITIAL_PROPERTIES;
    this.joined = false;
    this.roomJoined = false;
    this.stage = 'outside';
    this.isLineAway = false;
    this.isBehind = false;
    this.isEntryLate = false;
  }
}
