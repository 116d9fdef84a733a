import { compareStructural } from 'mobx';
import type {
  MemberDisplayer,
  RoomMemberRecord,
  RoomStateRecord,
  SceneStateRecord,
  Trigger,
} from '../../contract';
import type { CameraObserver } from './displayer/camera-observer';
import { readSceneState } from './displayer/scenes';
import { StateTrigger } from './displayer/state-trigger';
import type { ViewStateObserver } from './input/view-state-observer';

export interface RoomStateOptions {
  model: Trigger;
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

const withoutCounts = ({ scenes, ...place }: SceneStateRecord) => ({
  ...place,
  scenes: scenes.map(({ name, ppt }) => ({ name, ppt })),
});

/** A page that gains or loses a stroke is still the same page: nobody turns to it anew. */
const isSamePage = (a: SceneStateRecord, b: SceneStateRecord): boolean =>
  compareStructural(withoutCounts(a), withoutCounts(b));

export const isQuietChange = (key: PropertyKey, before: unknown, now: unknown): boolean =>
  key === 'sceneState' && isSamePage(before as SceneStateRecord, now as SceneStateRecord);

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
    isQuiet: isQuietChange,
  });
}
