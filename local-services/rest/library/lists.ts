import type { UserRecord } from '../../../src/wire/room';
import type { Room } from '../../classroom/room';
import type { Call, Router } from '../../http';
import { name, oneOf } from '../fields';
import { SCENE_ROOM } from '../paths';
import { malformed, wholeNumber } from './fields';
import type { Reach } from './reach';

const MAX_PAGE = 1000;

/** The steps of a sync, and the commands of the messages that answer them. */
const ROOM_STEP = 1;
const USERS_STEP = 2;
const ANSWERS = { [ROOM_STEP]: 2, [USERS_STEP]: 3 };

/** A record, its place in its list (which never changes), and when it changed last. */
interface Row {
  place: number;
  updateTime: number;
  state: 0 | 1;
  record: object;
}

type Rows = (room: Room, includesGone: boolean) => Row[];

const usersOf = (room: Room): UserRecord[] => room.snapshot().snapshot.users;

function userRows(room: Room, shape: (user: UserRecord) => Pick<Row, 'record' | 'updateTime'>): Row[] {
  const places = new Map([...room.members.keys()].map((uuid, place) => [uuid, place]));
  return usersOf(room).map((user) => ({
    place: places.get(user.userUuid)!,
    state: user.state,
    ...shape(user),
  }));
}

const users: Rows = (room) =>
  userRows(room, ({ streams: _streams, ...record }) => ({ record, updateTime: record.updateTime }));

const usersWithStreams: Rows = (room, includesGone) =>
  userRows(room, ({ streams = [], ...user }) => ({
    record: { ...user, streams: streams.filter(({ state }) => includesGone || state) },
    updateTime: streams.reduce((latest, { updateTime }) => Math.max(latest, updateTime), user.updateTime),
  }));

const streams: Rows = (room) =>
  usersOf(room)
    .flatMap(({ streams = [], userUuid, userName, role }) =>
      streams.map((stream) => ({
        place: Number(stream.streamUuid),
        state: stream.state,
        updateTime: stream.updateTime,
        record: { ...stream, userInfo: { userUuid, userName, role } },
      })),
    )
    .toSorted((a, b) => a.place - b.place);

/**
 * A page's id holds the times of the first page. Clients move their own offset with every reply, which
 * would hide the rest of the list; and what changes while they read must come with their next round.
 */
function readingOf(room: Room, asked: Record<string, unknown>): { from: number; since: number; ts: number } {
  if (!asked.nextId) return { from: 0, since: wholeNumber(asked, 'updateTimeOffset', 0, 0), ts: room.now() };
  const [, from, since, ts] = /^(\d+)-(\d+)-(\d+)$/.exec(name(asked, 'nextId')) ?? [];
  if (!from) throw malformed('"nextId" is wrong');
  return { from: Number(from), since: Number(since), ts: Number(ts) };
}

function page(room: Room, rowsOf: Rows, asked: Record<string, unknown>) {
  const size = Math.min(wholeNumber(asked, 'count', 1, MAX_PAGE), MAX_PAGE);
  const includesGone = wholeNumber(asked, 'includeOffline', 0, 0) > 0;
  const { from, since, ts } = readingOf(room, asked);
  const rows = rowsOf(room, includesGone).filter(
    (row) => row.updateTime >= since && (includesGone || row.state),
  );
  const rest = rows.filter(({ place }) => place >= from);
  const list = rest.slice(0, size).map(({ record }) => record);
  const next = rest[size];
  return { count: list.length, total: rows.length, nextId: next && `${next.place}-${since}-${ts}`, list, ts };
}

function syncData(room: Room, step: number, { nextId, nextTs }: Call['body']): object {
  if (step === ROOM_STEP) return room.snapshot().snapshot.room;
  const asked = { nextId, updateTimeOffset: nextTs, includeOffline: nextTs ? 1 : 0 };
  const { ts, ...rest } = page(room, usersWithStreams, asked);
  return { step, ...rest, nextTs: ts, isFinished: rest.nextId ? 0 : 1 };
}

/** What a snapshot says of users and streams, page by page, or only what has changed since a time. */
export function listRoutes(router: Router, { rights, channels }: Reach): void {
  const lists = { users, 'users/streams': streams, 'users/userStreams': usersWithStreams };
  for (const [path, rows] of Object.entries(lists))
    router.on('GET', `${SCENE_ROOM}/${path}`, (call) =>
      page(rights.member(call).room, rows, Object.fromEntries(call.query)),
    );

  // The answer is a message to the caller, under the id that it chose.
  router.on('POST', `${SCENE_ROOM}/sync`, (call) => {
    const { room, by } = rights.member(call);
    const step = oneOf(call.body, 'step', [ROOM_STEP, USERS_STEP] as const);
    const envelope = { cmd: ANSWERS[step], version: 1, requestId: name(call.body, 'requestId') };
    channels.toUser(by.userUuid, JSON.stringify({ ...envelope, data: syncData(room, step, call.body) }));
  });
}
