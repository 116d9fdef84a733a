import { once } from 'node:events';
import { WebSocket } from 'ws';
import { Person } from '../local-services/testing/person';
import type { BoardClientMessage } from '../src/wire/board';
import { Role, type CheckIn } from '../src/wire/rest';
import { withBuiltServices } from './built-services';
import type { Row } from './row';

const PEOPLE = 50;
const CHANGES = 300;

const MEMBERS = 20;
const ACTIONS_EACH = 1000;

/** Ms from the request to each person's message. */
async function measureChange(teacher: Person, people: Person[], muteChat: number): Promise<number[]> {
  const begin = performance.now();
  const arrivals = people.map(({ socket }) => once(socket!, 'message').then(() => performance.now() - begin));
  await teacher.edu('PUT', 'mute', { muteChat });
  return Promise.all(arrivals);
}

const at = (sorted: number[], share: number) =>
  `${sorted[Math.floor((sorted.length - 1) * share)]!.toFixed(1)} ms`;

/** How fast a change of the class reaches everybody in it. */
async function measureChanges(services: Person['services']): Promise<Row[]> {
  const teacher = await new Person(services, 'tom', 'bench', Role.teacher).join();
  const people = [teacher];
  while (people.length < PEOPLE)
    people.push(await new Person(services, `student${people.length}`, 'bench').join());
  // What the last one's entry sent is still on its way.
  await Promise.all(people.slice(0, -1).map((person) => person.hear(1 + (PEOPLE - 1) * 2)));
  const times: number[] = [];
  for (let i = 0; i < CHANGES; i++) times.push(...(await measureChange(teacher, people, i % 2)));
  times.sort((a, b) => a - b);
  const note = `${PEOPLE} people in a room, ${CHANGES} changes`;
  return [
    { name: 'REST change to push received, 50th percentile', value: at(times, 0.5), note },
    { name: 'REST change to push received, 99th percentile', value: at(times, 0.99), note },
  ];
}

const send = (board: WebSocket, message: BoardClientMessage) => board.send(JSON.stringify(message));

/** The next message that begins so. The others are not read: the services are measured, not this process. */
const next = (board: WebSocket, beginning: string) =>
  new Promise<void>((resolve) => {
    const look = (data: Buffer) => {
      if (data.toString('latin1', 0, beginning.length) !== beginning) return;
      board.off('message', look);
      resolve();
    };
    board.on('message', look);
  });

/** The socket of somebody who may draw. */
async function openBoard(person: Person): Promise<WebSocket> {
  const { boardId, boardToken: token } = ((await person.checkIn()).data as unknown as CheckIn).board;
  const { address } = person.services;
  const board = new WebSocket(`${address.replace('http', 'ws')}/v5/rooms/${boardId}/socket`);
  await once(board, 'open');
  const written = next(board, '{"t":"written"');
  send(board, { t: 'hello', v: 1, token, session: null, client: 'bench', schema: 'bench', payload: null });
  send(board, { t: 'write', q: 1, on: true, device: 'desktop' });
  await written;
  return board;
}

/** How much can be drawn at once: everybody draws, and everybody gets all of it. */
async function measureBoard(services: Person['services']): Promise<Row> {
  const boards: WebSocket[] = [];
  // Staff who are present: the actions of others would wait, or come back void.
  while (boards.length < MEMBERS)
    boards.push(
      await openBoard(await new Person(services, `painter${boards.length}`, 'board', Role.assistant).join()),
    );
  const actions = MEMBERS * ACTIONS_EACH;
  const begin = performance.now();
  // Each member's entering was a frame too.
  const last = boards.map((board) => next(board, `{"t":"f","f":${MEMBERS + actions},`));
  for (let c = 1; c <= ACTIONS_EACH; c++)
    for (const board of boards)
      send(board, { t: 'act', c, m: 'extendLine', p: ['1-7', [c, 120.5, c + 1, 121, c + 2, 121.5]] });
  await Promise.all(last);
  const seconds = (performance.now() - begin) / 1000;
  return {
    name: `whiteboard actions through one room with ${MEMBERS} members`,
    value: `${Math.round(actions / seconds)} per second`,
    note: `${actions} actions, each on disk and received by all`,
  };
}

/** What the services do with a class's messages and drawings. */
export default function measure(): Promise<Row[]> {
  return withBuiltServices({}, async ({ services }) => [
    ...(await measureChanges(services)),
    await measureBoard(services),
  ]);
}
