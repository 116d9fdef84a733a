import type { ClassBoardsReply } from '../../../src/wire/recordings';
import type { Host } from '../../host';
import { Bare, Refusal, type Call, type Route, type Router } from '../../http';
import { MAX_SNAPSHOT_BYTES } from '../connection';
import type { BoardIds } from '../ids';
import type { BoardRooms } from '../rooms';
import { standingOf } from './audience';
import { MAX_BYTES, Recording } from './recording';

const LARGEST_REPLY = MAX_BYTES + MAX_SNAPSHOT_BYTES;

/** Boards whose index stays in memory; another one is read anew when it is asked for. */
const KEPT_INDEXES = 16;

/** Ids are made by this service: nothing else may name a folder. */
const BOARD_ID = /^[0-9a-f]{32}$/;

/** Replies have no envelope here, and the code of a refusal is their status. */
const bare =
  (answer: (call: Call) => Promise<object> | object): Route =>
  async (call) => {
    try {
      return new Bare(await answer(call));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return new Bare({ message: error.message }, undefined, error.code);
    }
  };

function numbersIn<Name extends string>(query: URLSearchParams, ...names: Name[]) {
  const numbers: Partial<Record<Name, number>> = {};
  for (const name of names) {
    const text = query.get(name);
    if (!text) continue;
    if (!/^\d{1,15}$/.test(text)) throw new Refusal(400, `"${name}" must be a whole number`);
    numbers[name] = Number(text);
  }
  return numbers;
}

/** What a player reads, and how somebody finds the boards of a class that is over. */
export function recordingRoutes(router: Router, host: Host, ids: BoardIds, rooms: BoardRooms): void {
  /** The longest unused first. */
  const recordings = new Map<string, Recording>();

  function recordingOf(id: string): Recording {
    const openUntil = () => (rooms.isOpen(id) ? host.now() : undefined);
    const recording = recordings.get(id) ?? new Recording(id, rooms.folderOf(id), openUntil);
    recordings.delete(id);
    recordings.set(id, recording);
    if (recordings.size > KEPT_INDEXES) recordings.delete(recordings.keys().next().value!);
    return recording;
  }

  /** A reply may hold the whole board, and is at its reader's expense. A player in debt waits and asks again. */
  async function read<T extends object>(
    { params: { board = '' }, headers }: Call,
    answer: (recording: Recording) => Promise<T>,
  ): Promise<T> {
    const asMember = host.tokens.open('board', headers.token);
    const opened = 'error' in asMember ? host.tokens.open('replay', headers.token) : asMember;
    if ('error' in opened || opened.claims.room !== board || !BOARD_ID.test(board))
      throw new Refusal(401, 'the token is not for this whiteboard');
    const { user } = opened.claims;
    const payer = host.costs.payerNamed(user);
    if (payer.debt) throw new Refusal(429, 'too many requests');
    if (standingOf(rooms.folderOf(board), user) === 'removed')
      throw new Refusal(403, 'removed from the class');
    payer.payForOpening();
    // He pays for the largest until it is there: many at once would fill the memory.
    payer.pay(LARGEST_REPLY);
    const reply = await answer(recordingOf(board)).finally(() => payer.pay(-LARGEST_REPLY));
    payer.pay(Buffer.isBuffer(reply) ? reply.length : 0);
    return reply;
  }

  /** A board's token lives for a day, its recording longer. */
  function boardsOfClass({ params, headers }: Call): ClassBoardsReply {
    const opened = host.tokens.open('rtm', headers['x-orvana-token']);
    if ('error' in opened) throw new Refusal(401, 'the token is wrong or has expired');
    if ('room' in opened.claims && opened.claims.room !== params.room)
      throw new Refusal(401, 'the token is for another class');
    const { user } = opened.claims;
    const own = ids.allOf(params.room!).filter((id) => standingOf(rooms.folderOf(id), user) === 'admitted');
    return {
      boards: own.map((room) => ({ boardId: room, replayToken: host.tokens.sign('replay', { room, user }) })),
    };
  }

  const slices = (call: Call) =>
    read(call, (recording) =>
      recording.search({
        slice: call.query.get('slice') || undefined,
        ...numbersIn(call.query, 'begin', 'duration'),
      }),
    );
  const frames = (call: Call) =>
    read(call, (recording) =>
      recording.frames(call.params.slice!, numbersIn(call.query, 'from', 'snap', 'limit', 'until')),
    );

  router.on('GET', '/v5/rooms/:board/slices', bare(slices));
  router.on('GET', '/v5/rooms/:board/slices/:slice/frames', bare(frames));
  router.on('GET', '/v5/classes/:room/boards', bare(boardsOfClass));
}
