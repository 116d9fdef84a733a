/*
 * Turns the classroom model's events into changes of the room store. List refreshes, sequence
 * numbers, chat and screen toasts are handled inside the event itself; work that applies
 * properties, acts on a local stream or may release the room goes through `soon`, which drops it
 * once the visit is over. A property event first has its cause handled, then updates recording,
 * schedule, class state and chat permission together. A kick by the teacher releases the room
 * before the user is told, and so does a lost room, unless the class's time was already up.
 */
import { runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { ClassState, QuitRoomReason } from '../../services/enums';
import { EduLogger, EduVideoSourceType, type GenericError, GenericErrorWrapper } from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type {
  ClassroomPropertyEvent,
  LocalUserRemovedEvent,
  StreamEvent,
} from '../../session-core/room/events';
import type { EduRoomStatus, RoomPropertyRecord } from '../../session-core/room/records';
import type { ClassSchedule } from '../../wire/room';
import { lossOf } from './failures';
import type { RoomStore } from './index';
import { dropLocalStream, followLocalStream } from './local-streams';
import { RoomLists } from './room-lists';
import type { Visit } from './visit';

/** `type` of a user whom the teacher removed. */
const REMOVED_BY_TEACHER = 2;

/** What a listener needs of the class it follows. */
interface Following {
  store: RoomStore;
  visit: Visit;
  classroom: EduClassroomManager;
  lists: RoomLists;
}

/** Follows the room from the first sync on, until the room is released. */
export function listenToClass(store: RoomStore, visit: Visit, classroom: EduClassroomManager): void {
  const following = { store, visit, classroom, lists: new RoomLists(store, visit, classroom) };
  classroom.on('seqIdChanged', ({ curSeqId, latestSeqId }) => {
    EduLogger.info('seqIdChanged', curSeqId, latestSeqId);
    store.appStore.uiStore.updateCurSeqId(curSeqId);
    store.appStore.uiStore.updateLastSeqId(latestSeqId);
  });
  followUsers(following);
  followLocalStreams(following);
  followRemoteStreams(following);
  classroom.on('classroom-property-updated', (event) => {
    const { operator, cause, classroom: room } = event;
    EduLogger.info('## classroom-property-updated', { roomStatus: room.roomStatus, operator, cause });
    soon(following, () => takeProperties(store, event));
  });
  classroom.on('room-chat-message', ({ textMessage }) => store.takeChatMessage(textMessage));
  classroom.on('own-chat-message', ({ textMessage }) => store.takeOwnMessage(textMessage));
  classroom.on('room-lost', ({ error }) => soon(following, () => endWithError(store, error)));
}

/** In the order of the events, once the model has finished its own change. Nothing begins after a release. */
function soon({ visit }: Following, task: () => unknown): void {
  // Catches a throw of the task as well as the rejection of a promise it returns, so one failed
  // change is logged and later ones still run.
  const failed = (error: unknown): void =>
    BizLogger.warn('a change of the class was not followed: ', GenericErrorWrapper(error).message);
  // `isOver` is read when the task's turn comes, not when the event arrives, so a release in
  // between cancels it. A task that has begun is not stopped, and the next one does not wait for
  // its promise.
  Promise.resolve()
    .then(() => (visit.isOver ? undefined : task()))
    .catch(failed);
}

function followUsers(following: Following): void {
  const { store, classroom, lists } = following;
  classroom.on('local-user-updated', () => lists.refreshUsers());
  classroom.on('local-user-removed', (event) => soon(following, () => quit(store, event)));
  for (const name of ['remote-user-added', 'remote-user-updated', 'remote-user-removed'] as const)
    classroom.on(name, (event) => {
      EduLogger.info(name, event);
      lists.refreshUsers();
    });
}

function followLocalStreams(following: Following): void {
  const { store, visit, classroom, lists } = following;
  classroom.on('local-stream-removed', (event) => {
    lists.refreshStreams();
    soon(following, () => dropLocalStream(store, event));
  });
  classroom.on('local-stream-updated', (event) => {
    // Only the main stream reports mutes; the scene store hears them before the lists are
    // refreshed.
    if (event.type === 'main') store.sceneStore.hearMutes(event.data.stream);
    lists.refreshStreams();
    soon(following, () => followLocalStream(store, visit, classroom, event));
  });
}

function followRemoteStreams({ store, classroom, lists }: Following): void {
  for (const name of ['remote-stream-added', 'remote-stream-removed', 'remote-stream-updated'] as const)
    classroom.on(name, (event) => {
      EduLogger.info(name, event);
      noticeScreen(store, name, event);
      lists.refreshStreams();
    });
}

/**
 * Tells of a remote screen that comes or goes; a mere update of it gives no toast.
 */
function noticeScreen({ appStore }: RoomStore, name: string, { stream }: StreamEvent): void {
  if (stream.videoSourceType !== EduVideoSourceType.screen) return;
  if (name === 'remote-stream-added') appStore.uiStore.fireToast('toast.add_screen_share');
  if (name === 'remote-stream-removed') appStore.uiStore.fireToast('toast.remove_screen_share');
}

/**
 * Acts only when the local user was removed, and by the teacher. The toast and the quit notice
 * wait for the release; should that reject, neither follows and `soon` logs the failure.
 */
async function quit(store: RoomStore, { user, type }: LocalUserRemovedEvent): Promise<void> {
  EduLogger.info('local-user-removed ', { user, type });
  if (user.user.userUuid !== store.userUuid || type !== REMOVED_BY_TEACHER) return;
  await store.releaseRoom();
  store.appStore.uiStore.fireToast('toast.kick_by_teacher');
  store.noticeQuitRoomWith(QuitRoomReason.Kicked);
}

/**
 * The clock is asked before the release, because stopping it drops the schedule that `isOver`
 * reads. A class past its closing time ends as closed, without the error dialog.
 */
async function endWithError(store: RoomStore, error: GenericError): Promise<void> {
  // The page has slept through the end, and the service has forgotten the class.
  if (store.clock.isOver) return store.onClassStateChanged(ClassState.close);
  await store.releaseRoom();
  store.appStore.uiStore.fireDialog('generic-error-dialog', { error: lossOf(error) });
}

/** The event carries the message's cause in `operator`. */
function takeProperties(store: RoomStore, { classroom, operator }: ClassroomPropertyEvent): void {
  const { roomProperties: newRoomProperties, roomStatus } = classroom;
  try {
    // Must run before the assignment below, while the store still holds the old properties to
    // compare with.
    store.handleCause(operator, { oldRoomProperties: store.roomProperties, newRoomProperties });
  } catch (error) {
    // Class state and chat of the same event still count.
    EduLogger.error('handleCause failed', GenericErrorWrapper(error).message);
  }
  // One action, so observers don't see the new properties beside an old class state.
  runInAction(() => {
    store.roomProperties = newRoomProperties;
    takeRecording(store, newRoomProperties);
    // The class state is told with the time that is left.
    if (newRoomProperties.classSchedule) store.clock.follow(newRoomProperties.classSchedule as ClassSchedule);
    takeClassState(store, roomStatus);
    // A missing field counts as allowed. `chatIsBanned` does nothing until the user has joined and
    // gives a toast only on a change: a first `false` is silent, a `true` after it is not.
    const allowed = roomStatus.isStudentChatAllowed ?? true;
    EduLogger.info('isStudentChatAllowed', allowed);
    store.record.canChatting = allowed;
    store.chatIsBanned(allowed);
  });
}

function takeRecording(store: RoomStore, { record }: RoomPropertyRecord): void {
  const state = (record as { state?: number } | undefined)?.state;
  // With no record, or another state such as 2, the earlier flag stays.
  if (state === 0 || state === 1) store.record.isRecorded = Boolean(state);
}

function takeClassState(store: RoomStore, { courseState, startTime }: Partial<EduRoomStatus>): void {
  const { record } = store;
  // A repeated state ends here, so the class timer is not set up again; the start time is taken
  // only along with a new state.
  if (courseState === undefined || courseState === record.classState) return;
  record.classState = courseState as ClassState;
  record.startTime = startTime || 0;
  // The timer runs only during the class; a change to another state stops it.
  if (courseState === ClassState.start) return store.countClassTime(record.startTime);
  EduLogger.info('end time', record.startTime);
  store.stopClassTime();
}
