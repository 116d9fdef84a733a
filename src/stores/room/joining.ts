import { runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { BoardService } from '../../services/board-api';
import { eduSDKApi, type CheckInResult } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import { RecordService } from '../../services/record-api';
import { boardRegionOf } from '../../services/regions';
import { reportService } from '../../services/report-service';
import { RoomApi } from '../../services/room-api';
import { UploadService } from '../../services/upload';
import {
  EduAudioSourceType,
  EduLogger,
  EduRoleType,
  EduRoleTypeEnum,
  EduRoomType,
  EduVideoSourceType,
  GenericErrorWrapper,
} from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import { type RoomType, sceneRole } from '../../wire/rest';
import type { BoardAccess } from '../board/join-options';
import { fireMediaToast } from '../ui/error-toast';
import { listenToClass } from './class-events';
import type { RoomStore } from './index';
import { syncDevices, syncMainStream } from './local-streams';
import { fetchMissedChat } from './missed-chat';
import type { Visit } from './visit';

const { teacher, student, assistant } = EduRoleTypeEnum;

/** Ms. Soon enough for a lesson, and no load for a service in trouble. */
const BOARD_RETRY_MS = 5000;
/** Ms. A board that isn't there by then is worth a word. */
const BOARD_PATIENCE_MS = 10_000;

/** Ms. Most people are in by then. */
const ENTRY_PATIENCE_MS = 3000;

/** Who shows camera and microphone from the start, by room type. Others come onto the podium. */
const PUBLISHERS = new Map<number, EduRoleTypeEnum[]>([
  [EduRoomType.SceneType1v1, [teacher, student]],
  [EduRoomType.SceneTypeBigClass, [teacher]],
  [EduRoomType.SceneTypeMiddleClass, [teacher]],
]);

export function getSessionConfig(store: RoomStore): { sceneType: number; userRole: EduRoleType } {
  const { userRole: role, roomType } = store.roomInfo;
  const sceneType = Number(roomType);
  const takesPart = role === teacher || role === student || role === assistant;
  const userRole = takesPart ? sceneRole(role, sceneType as RoomType) : EduRoleType.invisible;
  return { sceneType, userRole };
}

/** The way into the class. Each step needs the one before it. */
export async function joinClass(store: RoomStore, visit: Visit): Promise<void> {
  const { eduManager, uiStore } = store.appStore;
  openRoomApi(store);
  reportStart(store);
  const checkIn = await visit.persist(() => checkInto(store));
  store.takeCheckIn(checkIn);
  // The class may be closed already: then it is being released by now.
  visit.check();
  startBoard(store, visit, checkIn.board);
  uiStore.stopLoading();
  visit.after(ENTRY_PATIENCE_MS, () => runInAction(() => (store.isEntryLate = store.stage === 'entering')));
  eduManager.on('ConnectionStateChanged', (change) => void store.followConnection(change));
  eduManager.on('TokenExpired', () => void store.endExpired());
  await visit.persist(() => eduManager.login(store.userUuid));
  const classroom = await enterRoom(store, visit);
  openServices(store, classroom);
  await joinMedia(store, visit, classroom);
  store.takeClass(classroom);
}

function openRoomApi(store: RoomStore): void {
  const { appId, sdkDomain } = store.appStore.eduManager.config;
  const { rtmToken, rtmUid } = store.appStore.params.config;
  store.roomApi = new RoomApi({ appId, sdkDomain, rtmToken, rtmUid });
}

function reportStart({ appStore, roomInfo }: RoomStore): void {
  const { config, sessionId } = appStore.eduManager;
  const { rtmUid, roomUuid } = roomInfo;
  reportService.initReportParams({ appId: config.appId, uid: rtmUid, rid: roomUuid, sid: sessionId });
  reportService.startTick('joinRoom', 'end');
  void reportService.reportEC('joinRoom', 'start');
}

async function checkInto({ appStore, roomInfo }: RoomStore): Promise<CheckInResult> {
  const { startTime, duration, config } = appStore.params;
  const { roomUuid, roomName, roomType, userName, userUuid, userRole: role } = roomInfo;
  const person = {
    roomUuid,
    roomName: String(roomName),
    roomType: Number(roomType),
    userName,
    userUuid,
    role,
  };
  const reply = await eduSDKApi.checkIn({
    ...person,
    startTime,
    duration,
    region: boardRegionOf(config.region),
  });
  EduLogger.info('## classroom ##: checkIn:  ', EduLogger.textOf(reply));
  return reply;
}

/** The class goes on without a board, and tries again until it has one. */
function startBoard(store: RoomStore, visit: Visit, access: BoardAccess, isFirstTry = true): void {
  const { boardStore, uiStore, isNotInvisible } = store.appStore;
  const leaveIfOver = async (): Promise<void> => {
    if (visit.isOver) await boardStore.leave();
  };
  const failed = (cause: unknown): void => {
    BizLogger.warn(GenericErrorWrapper(cause));
    if (visit.isOver) return;
    if (isNotInvisible && isFirstTry) uiStore.fireToast('toast.failed_to_join_board');
    if (boardStore.ready) return;
    boardStore.setLine('reconnecting');
    visit.after(BOARD_RETRY_MS, () => startBoard(store, visit, access, false));
  };
  // A join that finds no service doesn't fail: it keeps trying by itself.
  visit.after(BOARD_PATIENCE_MS, () => {
    if (!boardStore.online && boardStore.line === 'fine') boardStore.setLine('reconnecting');
  });
  boardStore.init(access).then(leaveIfOver).catch(failed);
}

async function enterRoom(store: RoomStore, visit: Visit): Promise<EduClassroomManager> {
  const { roomUuid, roomName, userName, userUuid } = store.roomInfo;
  const classroom = store.appStore.eduManager.createClassroom({ roomUuid, roomName });
  visit.classroom = classroom;
  listenToClass(store, visit, classroom);
  followOutages(store, visit, classroom);
  await visit.persist(() => classroom.join({ ...getSessionConfig(store), roomUuid, userName, userUuid }));
  return classroom;
}

function followOutages(store: RoomStore, visit: Visit, classroom: EduClassroomManager): void {
  classroom.on('behind-changed', ({ isBehind }) => runInAction(() => (store.isBehind = isBehind)));
  // Before, nobody has asked for the history yet: that will hold it all.
  classroom.on('messages-skipped', (skipped) => {
    if (store.stage === 'inside') void fetchMissedChat(store, visit, skipped);
  });
}

function openServices({ appStore }: RoomStore, { roomUuid, userToken = '' }: EduClassroomManager): void {
  const { sdkDomain, orvanaAppId: appId, rtmToken, rtmUid, region } = appStore.params.config;
  const config = { sdkDomain, appId, rtmToken, rtmUid };
  appStore._uploadService = new UploadService(config);
  appStore._uploadService.setRegion(boardRegionOf(region));
  appStore._boardService = new BoardService({ ...config, roomUuid, userToken });
  appStore._recordService = new RecordService({ ...config, roomUuid });
}

async function joinMedia(store: RoomStore, visit: Visit, classroom: EduClassroomManager): Promise<void> {
  const { sceneStore, roomInfo } = store;
  const startTime = Number(classroom.getClassroomInfo().roomStatus.startTime) || 0;
  runInAction(() => {
    store.stage = 'inside';
    store.isEntryLate = false;
    store.record.manager = classroom;
    store.record.startTime = startTime;
  });
  if (sceneStore.classState === ClassState.start) store.countClassTime(startTime);
  sceneStore.prepareRTC();
  encryptMedia(store);
  const { streamUuid = '', rtcToken = '' } = classroom.data?.streamMap.main ?? {};
  const join = { uid: Number(streamUuid), channel: roomInfo.roomUuid, token: rtcToken };
  await visit.until(sceneStore.joinRTC(join));
  if (PUBLISHERS.get(sceneStore.sceneType)?.includes(roomInfo.userRole))
    await publish(store, visit, classroom, streamUuid);
  // A student taken onto the podium before this moment heard of it when its devices could not open yet.
  else if (classroom.getLocalStreamData()?.state)
    await tryDevices(store, visit, () => syncMainStream(store, visit, classroom));
}

/** A class that asks for encryption is not joined without it. */
function encryptMedia({ appStore, mediaStore }: RoomStore): void {
  const encryption = appStore.params.config.mediaOptions?.encryptionConfig;
  if (!encryption) return;
  BizLogger.info('[vIruZ RTC] enable media encryption');
  mediaStore.enableMediaEncryption(true, encryption);
}

async function publish(
  store: RoomStore,
  visit: Visit,
  classroom: EduClassroomManager,
  streamUuid: string,
): Promise<void> {
  const { hasVideo = true, hasAudio = true } = classroom.getLocalStreamData()?.stream ?? {};
  const sources = { videoSourceType: EduVideoSourceType.camera, audioSourceType: EduAudioSourceType.mic };
  const stream = { ...sources, streamUuid, streamName: '', hasVideo, hasAudio };
  await visit.persist(() => classroom.userService!.publishStream(stream));
  EduLogger.info('toast.publish_business_flow_successfully');
  runInAction(() => (store.sceneStore._cameraEduStream = classroom.getLocalStreamData()?.stream));
  await tryDevices(store, visit, () => openFirstDevices(store));
}

/**
 * The stream's own event opens the devices as well: both share one opening, and so one question to the
 * user and one answer.
 */
async function openFirstDevices(store: RoomStore): Promise<void> {
  const { sceneStore, userUuid } = store;
  const opensCamera = Boolean(sceneStore.cameraEduStream?.hasVideo);
  if (opensCamera) sceneStore.setOpeningCamera(true, userUuid);
  try {
    await syncDevices(store);
  } finally {
    if (opensCamera) sceneStore.setOpeningCamera(false, userUuid);
  }
}

/** The class goes on without camera or microphone. */
async function tryDevices(store: RoomStore, visit: Visit, open: () => Promise<void>): Promise<void> {
  const { isNotInvisible, uiStore } = store.appStore;
  try {
    await open();
  } catch (error) {
    if (isNotInvisible && !visit.isOver) fireMediaToast(uiStore, error);
    BizLogger.warn(GenericErrorWrapper(error).message);
  }
  visit.check();
}
