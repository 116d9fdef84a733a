import { ClassPhase, ReplyCode } from '../../src/wire/rest';
import { reportDevices } from '../classroom/attendance';
import type { Classrooms } from '../classroom/classrooms';
import {
  changeExtensionApp,
  endPrivateSpeech,
  muteChat,
  reward,
  setPhase,
  setRecording,
  startPrivateSpeech,
} from '../classroom/lesson';
import type { Host } from '../host';
import { Refusal, type Call, type Router } from '../http';
import { cause, list, name, oneOf, optionalNumber, record } from './fields';
import { EDU_ROOM } from './paths';
import { admittedMember, presentMember, type Rights } from './rights';

/** How an extension app's identifier looks as a key (src/wire/app-key.ts). */
const APP_KEY = /^(?:[A-Za-z0-9-]|_[0-9a-f]{4})+$/;

/** What teachers and assistants do with a class, and extension apps with their shared state. */
export const educationRoutes = (host: Host, classrooms: Classrooms, rights: Rights) => (router: Router) => {
  router.on('PUT', `${EDU_ROOM}/states/:state`, (call) => {
    const { room, by } = rights.staff(call);
    setPhase(room, oneOf(call.params, 'state', Object.values(ClassPhase)), by);
    classrooms.keepTime(room);
  });

  router.on('PUT', `${EDU_ROOM}/records/states/:state`, (call) => {
    const { room, by } = rights.staff(call);
    const state = oneOf(call.params, 'state', [0, 1] as const);
    // No recorder runs here, and a teacher must not be told that one does.
    if (host.settings.recording === 'off')
      throw new Refusal(ReplyCode.notOfferedHere, 'Recording is not offered here');
    setRecording(room, state, by);
  });

  router.on('PUT', `${EDU_ROOM}/mute`, (call) => {
    const { room, by } = rights.staff(call);
    muteChat(room, oneOf(call.body, 'muteChat', [0, 1] as const), by);
  });

  router.on('POST', `${EDU_ROOM}/rewards`, (call) => {
    const { room, by } = rights.staff(call);
    const changes = list(call.body, 'rewardDetails').map((entry) => readReward(entry));
    for (const { userUuid } of changes)
      if (!room.students.has(userUuid)) throw new Refusal(ReplyCode.notFound, 'No such student');
    reward(room, changes, by);
  });

  router.on('PUT', `${EDU_ROOM}/users/:user/device`, (call) => {
    const { room, target } = rights.overUser(call);
    const given = Object.entries(call.body).filter(
      ([device]) => device === 'camera' || device === 'microphone',
    );
    const isSwitch = ([, state]: (typeof given)[0]) =>
      typeof state === 'boolean' || typeof state === 'number';
    if (!given.length || !given.every(isSwitch))
      throw new Refusal(ReplyCode.malformed, '"camera" and "microphone" are numbers or booleans');
    reportDevices(room, target, Object.fromEntries(given));
  });

  router.on('POST', `${EDU_ROOM}/users/:user/exit`, (call) => {
    const { room, by } = rights.staff(call);
    const target = admittedMember(room, call.params.user);
    const dirty = record(call.body, 'dirty');
    const isBan = oneOf(dirty, 'state', [0, 1] as const) === 1;
    const seconds = Math.max(0, optionalNumber(dirty, 'duration') ?? 0);
    classrooms.expel(room, target, by);
    if (isBan) room.bans.set(target.userUuid, host.now() + seconds * 1000);
  });

  extensionAppRoutes(router, rights);
  privateSpeechRoutes(router, classrooms, rights);
};

function readReward(entry: unknown): { userUuid: string; change: number } {
  const details = record({ entry }, 'entry');
  const change = optionalNumber(details, 'changeReward');
  if (!Number.isSafeInteger(change)) throw new Refusal(ReplyCode.malformed, '"changeReward" is wrong');
  return { userUuid: name(details, 'userUuid'), change: change! };
}

function extensionAppRoutes(router: Router, rights: Rights): void {
  const path = `${EDU_ROOM}/extApps/:key/properties`;
  const keyOf = ({ params }: Call): string => {
    if (APP_KEY.test(params.key!)) return params.key!;
    throw new Refusal(ReplyCode.malformed, 'Not the key of an extension app');
  };

  type Properties = Record<string, unknown>;
  const change = (call: Call, edit: (old: Properties) => Properties) => {
    const { room, by } = rights.member(call);
    if (!changeExtensionApp(room, keyOf(call), edit, cause(call.body), by))
      throw new Refusal(ReplyCode.malformed, 'Extension apps share too much');
  };

  router.on('PUT', path, (call) => {
    const given = record(call.body, 'properties');
    change(call, (old) => ({ ...old, ...given }));
  });

  router.on('DELETE', path, (call) => {
    const gone = new Set(list(call.body, 'properties'));
    change(call, (old) => Object.fromEntries(Object.entries(old).filter(([name]) => !gone.has(name))));
  });
}

function privateSpeechRoutes(router: Router, classrooms: Classrooms, rights: Rights): void {
  const path = `${EDU_ROOM}/users/:user/privateSpeech`;
  router.on('PUT', path, (call) => {
    const { room, by } = rights.staff(call);
    startPrivateSpeech(room, by, presentMember(room, call.params.user));
    classrooms.privacyChanged(room);
  });
  router.on('DELETE', path, (call) => {
    const { room, by } = rights.staff(call);
    const partner = room.members.get(call.params.user!);
    if (!partner) throw new Refusal(ReplyCode.notFound, 'No such user in this room');
    endPrivateSpeech(room, by, partner);
    classrooms.privacyChanged(room);
  });
}
