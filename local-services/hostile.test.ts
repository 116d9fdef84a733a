import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { cpuSeconds, peakBytes } from '../bench/process-use';
import { randomFrom } from '../src/base/testing/random';
import { Role, type CheckIn } from '../src/wire/rest';
import { encodePacket, RTM_SCHEMA, type RtmPacketName } from '../src/wire/rtm';
import { MESSAGE_KINDS } from './board/message';
import { createHost } from './host';
import { start } from './main';
import { REQUEST_TYPES } from './rtc/requests';
import { readSettings } from './settings';
import { CROWD, Hostile, wordsOf } from './testing/hostile';
import { Person } from './testing/person';
import { startProcess, type ServiceProcess } from './testing/process';
import { FREE_PORTS, temporaryFolder } from './testing/services';

/** More seeds and time by hand: HOSTILE_SEED=7 HOSTILE_SECONDS=600. */
const SEED = Number(process.env.HOSTILE_SEED ?? 1);
const SECONDS = Number(process.env.HOSTILE_SECONDS ?? 3);

const SECRET = 'known to the host alone';
const BETWEEN_LINES_MS = 20;
const ROOM = 'besieged';

let routes: string[];
let services: ServiceProcess;
let at: Person['services'];
let teacher: Person;
let student: Person;
const own = temporaryFolder();

beforeAll(async () => {
  const settings = () => readSettings({ ...FREE_PORTS, DATA_DIR: own.folder, SECRET });
  const listed = await start(settings());
  ({ routes } = listed);
  await listed.close();
  services = await startProcess({ SECRET, OPEN_TOKENS: 'off' }, []);
  at = { address: services.address, host: createHost(settings()) };
  teacher = await member('tom', Role.teacher).join();
  student = await member('ben').join();
});
afterAll(async () => {
  await services.end('SIGTERM');
  own.remove();
});

function member(name: string, role: Role = Role.student): Person {
  const person = new Person(at, name, ROOM, role);
  person.rtmToken = at.host.tokens.sign('rtm', { user: person.uuid, room: ROOM, role });
  person.patienceMs = 30_000;
  return person;
}

/** Without halves of a character, which are no UTF-8. */
const wholeText = (text: string): string => Buffer.from(text).toString();

const segment = (text: string): string => encodeURIComponent(wholeText(text));

/** Also of values that are nested too deeply to be written. */
function jsonOf(value: unknown): string {
  try {
    return JSON.stringify(value) ?? 'null';
  } catch {
    return '['.repeat(100_000);
  }
}

/** Keeps a socket open, whatever ends it, and sends the next thing on it. */
async function besiege(
  open: () => Promise<WebSocket>,
  next: () => string | Uint8Array,
  isOver: () => boolean,
): Promise<number> {
  let sent = 0;
  let socket: WebSocket | undefined;
  for (; !isOver(); sent++) {
    if (socket?.readyState !== WebSocket.OPEN) socket = await open().catch(() => undefined);
    socket?.send(next());
    await sleep(2);
  }
  socket?.terminate();
  return sent;
}

async function opened(path: string): Promise<WebSocket> {
  const socket = new WebSocket(services.address.replace('http', 'ws') + path);
  socket.on('error', () => {});
  await once(socket, 'open');
  return socket;
}

/** By the line that is attacked, each with a valid student's token. Each gives how much it has sent. */
const sieges: Record<string, (eve: Person, hostile: Hostile, isOver: () => boolean) => Promise<number>> = {
  async REST(eve, hostile, isOver) {
    const known: Record<string, string> = {
      region: 'cn',
      app: at.host.settings.appId,
      room: ROOM,
    };
    const users = [eve.uuid, eve.uuid, eve.uuid, 'tom1'];
    let sent = 0;
    for (; !isOver(); sent++) {
      if (sent % 50 === 0) await eve.enter();
      const [method = '', pattern = ''] = hostile.pick(routes).split(' ');
      const path = pattern.replace(/:(\w+)/g, (_all, name: string) =>
        segment(known[name] ?? (name === 'user' ? hostile.pick(users) : hostile.text().slice(0, 2000))),
      );
      const body = jsonOf(hostile.record(wordsOfRest));
      const headers = { 'x-orvana-token': eve.rtmToken, 'x-orvana-uid': eve.uuid };
      const query = `?${hostile.pick(wordsOfRest)}=${segment(hostile.text().slice(0, 200))}`;
      await fetch(services.address + path + query, { method, headers, ...(method !== 'GET' && { body }) })
        .then((reply) => reply.arrayBuffer())
        .catch(() => {});
    }
    return sent;
  },

  messaging(eve, hostile, isOver) {
    const fields = Object.fromEntries(
      [...RTM_SCHEMA.matchAll(/message (\w+)\s*{([^}]*)}/g)].map(([, name, body]) => [
        name!,
        [...body!.matchAll(/(repeated )?(\w+) (\w+) = \d+/g)],
      ]),
    );
    const scalar = (type: string): unknown => {
      if (type === 'string') return wholeText(hostile.text());
      if (type === 'bytes') return Buffer.from(hostile.text());
      if (type === 'bool') return hostile.random() < 0.5;
      if (type === 'uint64') return BigInt(hostile.pick([0, 1, 2 ** 40]));
      if (fields[type]) return bodyOf(type);
      return hostile.pick(type === 'uint32' ? [0, 1, 4_294_967_295] : [0, 1, 2, 3, 4, 5]);
    };
    const listOf = (type: string): unknown[] =>
      fields[type] && hostile.random() < 0.5
        ? CROWD
        : Array.from({ length: hostile.pick([0, 1, 40, 600]) }, () => scalar(type));
    const bodyOf = (name: string): Record<string, unknown> =>
      Object.fromEntries(
        fields[name]!.map(([, repeated, type, field]) => [field!, repeated ? listOf(type!) : scalar(type!)]),
      );
    const next = () => {
      const name = hostile.pick(Object.keys(fields).filter((one) => one !== 'Packet')) as RtmPacketName;
      const packet = encodePacket(name, bodyOf(name));
      return hostile.random() < 0.1
        ? packet.map((byte) => byte ^ (hostile.random() < 0.01 ? 255 : 0))
        : packet;
    };
    const open = async () => {
      // As another client of hers: the last one may have been put out for good.
      const again = Object.assign(member('eve'), { instance: BigInt(Math.floor(hostile.random() * 1e15)) });
      await again.connect();
      await again.enterChannel();
      return again.socket!;
    };
    return besiege(open, next, isOver);
  },

  board(eve, hostile, isOver) {
    let c = 0;
    const open = async () => {
      c = 0;
      const { boardId, boardToken: token } = ((await eve.checkIn()).data as unknown as CheckIn).board;
      const socket = await opened(`/v5/rooms/${boardId}/socket`);
      const hello = { t: 'hello', v: 1, token, session: null, client: '1', schema: 'a', payload: null };
      socket.send(JSON.stringify(hello));
      socket.send(JSON.stringify({ t: 'write', q: 1, on: true, device: '' }));
      return socket;
    };
    const next = () => {
      const t = hostile.pick(MESSAGE_KINDS);
      const sound = {
        c: ++c,
        q: 1,
        on: true,
        device: '',
        m: hostile.pick(wordsOfBoard),
        n: 'x',
        p: [hostile.value()],
      };
      return jsonOf({ t, ...sound, ...(hostile.random() < 0.2 && hostile.record(wordsOfBoard)) });
    };
    return besiege(open, next, isOver);
  },

  gateway(eve, hostile, isOver) {
    const join = () => {
      const ticket = at.host.tokens.sign('ticket', { channel: ROOM, uid: Number(eve.streamUuid) });
      return { channel_name: ROOM, ap_response: { ticket } };
    };
    const open = async () => {
      await eve.enter();
      const socket = await opened('/');
      socket.send(JSON.stringify({ _id: '0', _type: 'JOIN', _message: join() }));
      return socket;
    };
    const next = () => {
      const _type = hostile.pick(REQUEST_TYPES);
      const sound = {
        ...(_type === 'JOIN' && join()),
        stream_type: 'high',
        stream_id: teacher.streamUuid,
      };
      const sdp = jsonOf({ sdp: hostile.text() });
      return jsonOf({ _id: '1', _type, _message: { ...sound, sdp, ...hostile.record(wordsOfGateway) } });
    };
    return besiege(open, next, isOver);
  },
};

const wordsOfRest = [...wordsOf('rest'), ...wordsOf('files/resources')];
const wordsOfBoard = [...wordsOf('board'), 'setMemberState', 'setGlobalState'];
const wordsOfGateway = wordsOf('rtc');

/** The 99th percentile. */
const slowest = (times: number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * 0.99)]!;

/**
 * Ms that the services work. A line waits as long as they do something else, and on a machine that nothing else uses
 * for no more. By the clock a busy one would be slow without an attack. Only Linux tells it.
 */
const workOfServices = (): number =>
  process.platform === 'linux' ? cpuSeconds(services.child.pid!) * 1000 : performance.now();

/** Until the student has it. */
async function timeOfLine(message: string): Promise<number> {
  const begin = workOfServices();
  expect((await teacher.edu('POST', `from/${teacher.uuid}/chat`, { message })).code).toBe(0);
  await student.until(() => student.heard.some(({ data }) => data.message === message));
  student.heard.length = 0;
  return workOfServices() - begin;
}

test.each(Object.keys(sieges))(
  'a class goes on while a student sends whatever she likes: %s',
  async (line) => {
    const eve = member('eve');
    await eve.checkIn();
    const before = services.complaints().length;
    const end = Date.now() + SECONDS * 1000;
    const hostile = new Hostile(randomFrom(SEED), [
      ...(line === 'gateway' ? wordsOfGateway : line === 'board' ? wordsOfBoard : wordsOfRest),
      'tom1',
      ROOM,
    ]);
    const siege = sieges[line]!(eve, hostile, () => Date.now() > end);
    const times: number[] = [];
    while (Date.now() < end) {
      times.push(await timeOfLine(`line ${times.length}`));
      await sleep(BETWEEN_LINES_MS);
    }
    expect(await siege).toBeGreaterThan(SECONDS);
    // Only Linux tells it.
    const peak = process.platform === 'linux' ? peakBytes(services.child.pid!) : 0;
    if (process.env.HOSTILE_SECONDS)
      console.warn(`${line}: ${slowest(times)} ms, ${times.length} lines, ${peak / 1e6} MB`);
    expect(services.complaints().slice(before, before + 3000)).toBe('');
    expect(slowest(times)).toBeLessThan(200);
    expect(peak).toBeLessThan(600_000_000);
  },
  SECONDS * 1000 + 60_000,
);
