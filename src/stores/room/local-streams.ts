import { runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { CauseCommand, type Cause } from '../../wire/room';
import { EduLogger, EduRoleType, EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { LocalStreamRemovedEvent, LocalStreamUpdatedEvent } from '../../session-core/room/events';
import type { ChangeOrigin, EduStream } from '../../session-core/room/records';
import { fireMediaToast } from '../ui/error-toast';
import { type Device, deviceFailure } from '../scene/device-error';
import type { ToastEvents } from '../ui/events';
import { allOf } from '../wait';
import type { RoomStore } from './index';
import type { Visit } from './visit';

/**
 * The service decides whether the local user is seen and heard: a teacher takes a student onto the
 * podium or switches its microphone off. Here camera and microphone follow.
 */

interface Origin {
  operator: ChangeOrigin;
  cause: Cause;
}

const NO_ORIGIN: Origin = { operator: {}, cause: {} };

function teacherLabel({ role }: ChangeOrigin): ToastEvents['roster.open_student_co_video']['teacher'] {
  if (role === EduRoleType.teacher) return 'role.teacher';
  return role === EduRoleType.assistant ? 'role.assistant' : 'unknown';
}

/**
 * Camera and microphone open and close as the local main stream says. Neither waits for the other: a
 * teacher without a camera still has a voice.
 */
export const syncDevices = (store: RoomStore): Promise<void> =>
  allOf(syncDevice(store, 'camera'), syncDevice(store, 'microphone'));

/** The same, each device after its earlier changes, and none once the room is left. */
export const syncDevicesInTurn = (store: RoomStore): Promise<void> =>
  allOf(syncInTurn(store, 'camera'), syncInTurn(store, 'microphone'));

/**
 * Only an opening waits its turn. The one before it may last until the user has answered the browser, and
 * whoever is switched off meanwhile must be neither seen nor heard that long.
 */
async function syncInTurn(store: RoomStore, device: Device): Promise<void> {
  const { sceneStore } = store;
  const unlessLeft = () => (sceneStore.joiningRTC ? syncDevice(store, device) : undefined);
  await (isWanted(store, device) ? sceneStore.mutex[device].dispatch(unlessLeft) : unlessLeft());
}

function isWanted({ sceneStore }: RoomStore, device: Device): boolean {
  const { cameraEduStream: stream } = sceneStore;
  if (!stream) return false;
  return Boolean(device === 'camera' ? stream.hasVideo : stream.hasAudio) || sceneStore.isSwitchedOn(device);
}

async function syncDevice(store: RoomStore, device: Device): Promise<void> {
  const { sceneStore, videoEncoderConfiguration } = store;
  const isOn = isWanted(store, device);
  EduLogger.info(`${isOn ? 'open' : 'close'} ${device}`);
  try {
    if (device === 'camera')
      await (isOn ? sceneStore.openCamera(videoEncoderConfiguration) : sceneStore.closeCamera());
    else await (isOn ? sceneStore.openMicrophone() : sceneStore.closeMicrophone());
  } catch (error) {
    throw deviceFailure(device, error);
  }
}

const SWITCHED = {
  hasVideo: { on: 'co_video.remote_open_camera', off: 'co_video.remote_close_camera' },
  hasAudio: { on: 'co_video.remote_open_microphone', off: 'co_video.remote_close_microphone' },
} as const;

/** Tells the user what somebody else switched, and keeps the new state. */
function takeSwitches(store: RoomStore, stream: EduStream, { operator, cause }: Origin): void {
  const { sceneStore, appStore } = store;
  const held = sceneStore._cameraEduStream;
  runInAction(() => {
    sceneStore._cameraEduStream = held
      ? { ...held, hasVideo: stream.hasVideo, hasAudio: stream.hasAudio }
      : stream;
  });
  if (!held || cause.cmd === CauseCommand.handsUp || operator.userUuid === store.userUuid) return;
  const reason = operator.role === EduRoleType.teacher ? 'role.teacher' : 'role.assistant';
  for (const medium of ['hasVideo', 'hasAudio'] as const) {
    if (Boolean(held[medium]) === Boolean(stream[medium])) continue;
    if (!stream[medium]) sceneStore.obeySwitchOff(medium === 'hasVideo' ? 'camera' : 'microphone');
    appStore.uiStore.fireToast(SWITCHED[medium][stream[medium] ? 'on' : 'off'], { reason });
  }
}

export async function syncMainStream(
  store: RoomStore,
  visit: Visit,
  classroom: EduClassroomManager,
  origin: Origin = NO_ORIGIN,
): Promise<void> {
  const { sceneStore, appStore, isAssistant } = store;
  if (isAssistant) return;
  const main = classroom.getLocalStreamData();
  if (!main?.state) {
    EduLogger.info('reset camera edu stream');
    runInAction(() => (sceneStore._cameraEduStream = undefined));
    return;
  }
  if (origin.cause.cmd === CauseCommand.handsUp)
    appStore.uiStore.fireToast('roster.open_student_co_video', { teacher: teacherLabel(origin.operator) });
  takeSwitches(store, main.stream, origin);
  await syncDevicesInTurn(store);
  // A device that opened after the room was left would stay on.
  if (visit.isOver) await sceneStore.leaveRtc();
}

/** The teacher's own screen; for everybody else the list of streams tells who shares. */
function syncScreen({ sceneStore, roomInfo }: RoomStore, classroom: EduClassroomManager): void {
  if (roomInfo.userRole !== EduRoleTypeEnum.teacher) return;
  const screen = classroom.getLocalScreenData();
  sceneStore.takeScreen(screen?.state ? screen.stream : undefined);
}

export async function followLocalStream(
  store: RoomStore,
  visit: Visit,
  classroom: EduClassroomManager,
  { type, operator, cause, seqId }: LocalStreamUpdatedEvent,
): Promise<void> {
  if (!store.sceneStore.joiningRTC) return;
  EduLogger.info('[demo] local-stream-updated', { type, seqId, operator, cause });
  if (type !== 'main') return syncScreen(store, classroom);
  try {
    await syncMainStream(store, visit, classroom, { operator, cause });
    EduLogger.info('[demo] local-stream-updated emit done');
  } catch (error) {
    // What the user switches on himself fails where he did it.
    if (operator.userUuid && operator.userUuid !== store.userUuid && !visit.isOver)
      fireMediaToast(store.appStore.uiStore, error);
    throw error;
  }
}

export async function dropLocalStream(
  store: RoomStore,
  { type, operator, cause, seqId }: Omit<LocalStreamRemovedEvent, 'stream'>,
): Promise<void> {
  const { sceneStore, appStore } = store;
  if (!sceneStore.joiningRTC) return;
  EduLogger.info('[demo] local-stream-removed', { type, seqId, operator, cause });
  if (type !== 'main') return;
  runInAction(() => (sceneStore._cameraEduStream = undefined));
  if (cause.cmd === CauseCommand.handsUp) {
    appStore.uiStore.fireToast('roster.close_student_co_video', { teacher: teacherLabel(operator) });
    // The next time on the podium begins anew.
    for (const device of ['camera', 'microphone'] as const) sceneStore.obeySwitchOff(device);
  }
  try {
    await syncDevicesInTurn(store);
    EduLogger.info('[demo] local-stream-removed emit done');
  } catch (error) {
    BizLogger.error('[demo] local-stream-removed async handler failed', GenericErrorWrapper(error).message);
  }
}
