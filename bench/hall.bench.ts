/*
 * Fills one big-class room with a teacher and 1000 students and reads what this has cost the
 * service process. The teacher goes in first and stays, to count what a single member receives.
 * CPU time and bytes written are read before the first student and again at the end, so those
 * figures are differences; peak memory is taken as it stands.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { Person } from '../local-services/testing/person';
import { Role, RoomType } from '../src/wire/rest';
import type { RoomSnapshot } from '../src/wire/room';
import { encodePacket } from '../src/wire/rtm';
import { withBuiltServices, type BuiltServices } from './built-services';
import { cpuSeconds, megabytes, peakBytes, writtenBytes } from './process-use';
import type { Row } from './row';

const STUDENTS = 1000;
/** They come evenly over this time, whoever is still on his way in. */
const ARRIVING_MS = 50_000;
const PATIENCE_MS = 60_000;
const PING_MS = 5000;
/** For what is still gathered when the last one is in. */
const SETTLING_MS = 1000;

const PING = encodePacket('Ping', {});

const snapshotOf = async (person: Person) =>
  (await person.call<RoomSnapshot>('GET', person.scenePath('snapshot'))).data;

/** Check-in, messaging, entry, channel and snapshot. After that it only counts bytes: the services are measured. */
async function join(person: Person, heard: (bytes: number) => void = () => {}): Promise<void> {
  person.patienceMs = PATIENCE_MS;
  await person.join();
  const socket = person.socket!;
  // Whatever listened until now gets no more messages, so from here on a message costs this
  // process little more than reading its length.
  socket.removeAllListeners('message').on('message', (data: Buffer) => heard(data.length));
  const pings = setInterval(() => socket.send(PING), PING_MS);
  // The interval would otherwise go on sending on a closed socket and keep the process from
  // ending.
  socket.once('close', () => clearInterval(pings));
  await snapshotOf(person);
}

async function fillHall({ services, pid }: BuiltServices): Promise<Row[]> {
  const visitor = (name: string, role: Role) => new Person(services, name, 'hall', role, RoomType.bigClass);
  const teacher = visitor('tom', Role.teacher);
  let toTeacher = 0;
  await join(teacher, (bytes) => (toTeacher += bytes));
  const students = Array.from({ length: STUDENTS }, (_, i) => visitor(`student${i}-`, Role.student));
  const before = { at: performance.now(), cpu: cpuSeconds(pid), written: writtenBytes(pid) };
  // Student 0 starts at once, student 500 after 25 s, student 999 after 49.95 s. A failed join
  // must not end the run: allSettled still waits for the others, and the failure shows among the
  // dropped.
  await Promise.allSettled(
    students.map((one, i) => sleep((i * ARRIVING_MS) / STUDENTS).then(() => join(one))),
  );
  const seconds = (performance.now() - before.at) / 1000;
  await sleep(SETTLING_MS);

  const { users } = (await snapshotOf(teacher)).snapshot;
  const listed = new Set(users.filter(({ state }) => state === 1).map(({ userUuid }) => userUuid));
  // Somebody who never got a socket counts too, as undefined isn't OPEN.
  const dropped = students.filter(
    ({ uuid, socket }) => !listed.has(uuid) || socket?.readyState !== WebSocket.OPEN,
  );
  return [
    {
      name: `${STUDENTS} students join one hall`,
      value: `${seconds.toFixed(1)} s`,
      note: 'they come over 50 s; limit 60 s; without board and media',
    },
    { name: 'dropped', value: String(dropped.length) },
    { name: 'sent in all', value: megabytes(writtenBytes(pid) - before.written), note: 'limit 1000 MB' },
    { name: 'sent to the teacher', value: megabytes(toTeacher) },
    { name: 'CPU time of the services', value: `${(cpuSeconds(pid) - before.cpu).toFixed(1)} s` },
    { name: 'their memory at most', value: megabytes(peakBytes(pid)) },
  ];
}

/** What a lecture hall costs the services while it fills. */
export default function measure(): Promise<Row[]> {
  return withBuiltServices({}, fillHall);
}
