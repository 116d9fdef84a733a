import type { CameraStateRecord } from '../../display/index';
import type { DeviceType } from '../../primitives';
import type {
  ApplianceManager,
  GlobalState,
  MemberDisplayer,
  MemberInformation,
  MemberStateRecord,
} from '../model/index';
import type { CameraObserver } from './displayer/camera-observer';
import { readSceneState, type SceneStateRecord } from './displayer/scenes';
import { StateTrigger } from './displayer/state-trigger';
import type { BroadcastStateRecord, ViewStateObserver } from './input/view-state-observer';

export interface RoomMemberRecord {
  memberId: number;
  deviceType: DeviceType;
  information?: MemberInformation;
  memberState: MemberStateRecord;
}

export interface RoomStateRecord {
  globalState: GlobalState;
  memberState: MemberStateRecord;
  roomMembers: RoomMemberRecord[];
  sceneState: SceneStateRecord;
  broadcastState: BroadcastStateRecord;
  zoomScale: number;
  cameraState: CameraStateRecord;
}

export interface RoomStateOptions {
  model: ApplianceManager;
  viewStateObserver: ViewStateObserver;
  cameraObserver: CameraObserver;
  useObservableState: boolean;
  onlyCallbackRemoteStateModify: boolean;
  onStateChanged(changed: Partial<RoomStateRecord>): void;
}

export const memberRecordOf = (member: MemberDisplayer): RoomMemberRecord => ({
  memberId: member.memberId,
  deviceType: member.deviceType,
  information: member.information,
  memberState: member.memberState,
});

const CAMERA: readonly PropertyKey[] = ['zoomScale', 'cameraState'];

export function createRoomState(options: RoomStateOptions): StateTrigger<RoomStateRecord> {
  const { model, viewStateObserver, cameraObserver } = options;
  return new StateTrigger<RoomStateRecord>({
    ...options,
    getters: {
      globalState: () => model.getGlobalState(),
      memberState: () => model.getMemberState(),
      roomMembers: () => model.getMemberDisplayers().map(memberRecordOf),
      sceneState: () => readSceneState(model),
      broadcastState: () => viewStateObserver.getBroadcastState(),
      zoomScale: () => cameraObserver.zoomScale,
      cameraState: () => cameraObserver.cameraState,
    },
    isOwn: (key) => CAMERA.includes(key) && !viewStateObserver.isLed,
  });
}
