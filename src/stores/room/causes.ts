import { compareStructural } from 'mobx';
import { redact } from '../../base/redact';
import { HandsUpAction } from '../../services/enums';
import { EduLogger, EduRoleTypeEnum } from '../../session-core';
import type { SubscribeOptions } from '../../session-core/media/stream-coordinator';
import type { RoomPropertyRecord } from '../../session-core/room/records';
import { type Cause, CauseCommand, HandsUpStep, type Person, type PrivateSpeech } from '../../wire/room';
import type { AppPlugin } from '../ui/app-plugin';
import type { RoomStore } from './index';
import { appEntry } from './lesson';

export interface PropertyChange {
  oldRoomProperties: RoomPropertyRecord;
  newRoomProperties: RoomPropertyRecord;
}
type Data = Record<string, unknown>;

const names = (entries: unknown, userUuid: string): boolean =>
  Array.isArray(entries) && entries.some((entry: { userUuid?: string }) => entry.userUuid === userUuid);

/** By themselves, or with their page. After the class that is no news. */
function tellWhoLeftStage({ appStore, isTeacher, isClassroomDelayed }: RoomStore, students: unknown): void {
  if (!isTeacher || isClassroomDelayed || !Array.isArray(students)) return;
  for (const { userName: reason } of students as Partial<Person>[])
    if (reason) appStore.uiStore.fireToast('co_video.student_left_stage', { reason });
}

function followHandsUp(store: RoomStore, data: Data): void {
  if (data.processUuid !== 'handsUp') return;
  const { appStore, isTeacher, roomInfo } = store;
  const { uiStore } = appStore;
  const isStudent = roomInfo.userRole === EduRoleTypeEnum.student;
  if (data.actionType === HandsUpAction.studentHandsUp && isTeacher)
    uiStore.fireToast('co_video.received_student_hands_up');
  if (data.actionType === HandsUpAction.studentCancel && isTeacher)
    uiStore.fireToast('co_video.received_student_cancel');
  if (data.actionType === HandsUpStep.steppedDown) tellWhoLeftStage(store, data.removeAccepted);
  const refused = data.actionType === HandsUpAction.teacherRefuse;
  if (refused && isStudent && names(data.removeProgress, roomInfo.userUuid))
    uiStore.fireToast('co_video.received_teacher_refused');
}

/** Setting the same values again is news too: it may have a cause of its own, such as "ring the bell". */
function tellApps({ appStore }: RoomStore, change: PropertyChange, cause?: unknown): void {
  for (const app of appStore.uiStore.activeAppPlugins) {
    const entry = appEntry(change.newRoomProperties, app.appIdentifier);
    if (entry !== appEntry(change.oldRoomProperties, app.appIdentifier)) tellApp(app, entry, cause);
  }
}

/** An app is the host page's code: what it does wrong must not keep the news from the others. */
function tellApp(app: AppPlugin, entry: Record<string, unknown> | undefined, cause: unknown): void {
  try {
    app.extAppRoomPropertiesDidUpdate(entry, cause);
  } catch (error) {
    console.error(`the extension app ${app.appIdentifier} failed`, redact(error));
  }
}

const EVERYBODY: SubscribeOptions = {
  includeAudioStreams: undefined,
  includeVideoStreams: undefined,
  excludeAudioStreams: undefined,
  excludeVideoStreams: undefined,
};

const someOf = (uuids: string[]): string[] | undefined => (uuids.length ? uuids : undefined);

/** Members of a private conversation hear only each other, everybody else hears all but them. */
function privateSubscription(group: PrivateSpeech, userUuid: string): SubscribeOptions {
  const uuidsWith = (medium: 'audio' | 'video') =>
    someOf(group.streams.filter((stream) => stream[medium]).map(({ streamUuid }) => streamUuid));
  const isMember = names(group.users, userUuid);
  const [audio, video] = [uuidsWith('audio'), uuidsWith('video')];
  return {
    includeAudioStreams: isMember ? audio : undefined,
    includeVideoStreams: isMember ? video : undefined,
    excludeAudioStreams: isMember ? undefined : audio,
    excludeVideoStreams: isMember ? undefined : video,
  };
}

/** The groups that are still talking, in the order of their keys. */
export const liveGroups = ({ streamGroups }: RoomPropertyRecord): [string, PrivateSpeech][] =>
  Object.entries((streamGroups ?? {}) as Record<string, PrivateSpeech | 'deleted'>).filter(
    (entry): entry is [string, PrivateSpeech] => entry[1] !== 'deleted',
  );

function hear({ appStore }: RoomStore, options: SubscribeOptions): void {
  appStore.eduManager.streamCoordinator?.updateSubscribeOptions(options);
}

function startPrivateSpeech(store: RoomStore, { newRoomProperties }: PropertyChange): void {
  store.appStore.uiStore.fireToast('private_media_chat.chat_started');
  const [group] = liveGroups(newRoomProperties);
  if (group) hear(store, privateSubscription(group[1], store.userUuid));
}

function endPrivateSpeech(store: RoomStore): void {
  store.appStore.uiStore.fireToast('private_media_chat.chat_ended');
  hear(store, EVERYBODY);
}

/**
 * A snapshot names no causes. Somebody whose private conversation ended while the line was down would
 * hear nobody else for the rest of the class, and whoever comes late would hear what isn't meant for him.
 */
function catchUp(store: RoomStore, change: PropertyChange): void {
  const { oldRoomProperties, newRoomProperties } = change;
  tellApps(store, change);
  if (compareStructural(oldRoomProperties.streamGroups, newRoomProperties.streamGroups)) return;
  const [group] = liveGroups(newRoomProperties);
  hear(store, group ? privateSubscription(group[1], store.userUuid) : EVERYBODY);
}

export function followCause(store: RoomStore, { cmd, data = {} }: Cause, change: PropertyChange): void {
  if (cmd === undefined) return catchUp(store, change);
  EduLogger.info('[hands-up] ###### ', EduLogger.textOf({ cmd, data }));
  if (cmd === CauseCommand.handsUp) followHandsUp(store, data);
  if (cmd === CauseCommand.extensionApp) tellApps(store, change, data.extAppCause);
  if (cmd === CauseCommand.privateSpeechOn) startPrivateSpeech(store, change);
  if (cmd === CauseCommand.privateSpeechOff) endPrivateSpeech(store);
}
