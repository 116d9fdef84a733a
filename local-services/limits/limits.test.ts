/*
 * Starts the services once, in the test's own process, and strains their limits from outside with
 * plain sockets, WebSockets and HTTP requests. The tests share that one instance and its data
 * folder, so a setting that one of them changes stays changed for those after it. Being in the
 * same process also lets them look inside: they read ports and the log salt from the host, run up
 * a user's debt and list the process's open files. The last table calls isTangled directly.
 */
import { once } from 'node:events';
import { readdirSync, readlinkSync, statSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { digest } from '../../src/wire/digest';
import { ReplyCode, Role, type CheckIn, type Envelope, type LogPolicy } from '../../src/wire/rest';
import { start, type Running } from '../main';
import { readSettings } from '../settings';
import { BoardClient } from '../testing/board-client';
import { Person } from '../testing/person';
import { FREE_PORTS, temporaryFolder } from '../testing/services';
import { isTangled } from './nesting';

const data = temporaryFolder();
let services: Running;

// Without the tests' control, which takes larger bodies from anybody.
beforeAll(async () => void (services = await start(readSettings({ ...FREE_PORTS, DATA_DIR: data.folder }))));
afterAll(() => services.close().finally(() => data.remove()));

const PATHS = ['/', '/rtm', `/v5/rooms/${'a'.repeat(32)}/socket`];

/**
 * The frame announces 20,000 bytes where a stranger may send 16,000, so its head alone condemns
 * it. An empty ping costs 1 of an allowance of 60 at once and 20 per second, which 200 in a row
 * overdraw.
 */
const floods: Record<string, (socket: WebSocket) => void> = {
  'a large frame that never ends': (socket) => socket.send('['.repeat(20_000), { fin: false }),
  'pings without end': (socket) => Array.from({ length: 200 }, () => socket.ping()),
};

test.each(PATHS.flatMap((path) => Object.keys(floods).map((flood) => [path, flood])))(
  'a stranger on %s is cut off for %s',
  async (path, flood) => {
    const socket = new WebSocket(services.address.replace('http', 'ws') + path);
    const heard: unknown[] = [];
    socket.on('message', (message) => heard.push(message));
    await once(socket, 'open');
    floods[flood]!(socket);
    await once(socket, 'close');
    // A service that had run out of patience by itself would have spoken first.
    expect(heard).toEqual([]);
  },
  10_000,
);

test('a large body is read for who shows a token, and for nobody else', async () => {
  const tom = await new Person(services, 'tom', 'bodies', Role.teacher).join();
  const body = { properties: { a: 'x'.repeat(100_000) } };
  expect((await tom.edu('PUT', 'extApps/a/properties', body)).code).toBe(ReplyCode.ok);
  const reply = await fetch(`${services.address}/rtm/access`, { method: 'POST', body: JSON.stringify(body) });
  expect(((await reply.json()) as Envelope).msg).toBe('The request is too large');
});

test.each([
  ['/upload/v1', 'OK'],
  ['/ls/?h=localhost&p=443&d=upload/v1', 'OK'],
  ['/events/proto-raws', '{}'],
  ['/v2/report', '{"code":"0","data":{}}'],
])(
  'a large report to %s needs no token to be accepted, or it would be sent for ever',
  async (path, answer) => {
    const reply = await fetch(services.address + path, { method: 'POST', body: 'x'.repeat(200_000) });
    expect(await reply.text()).toBe(answer);
  },
);

test("a page's whole log is taken without a token", async () => {
  const { appId, logSalt } = services.host.settings;
  const post = async <T>(route: string, body: string, headers = {}) => {
    const address = `${services.address}/monitor/v1/log/oss/${route}`;
    return (await (await fetch(address, { method: 'POST', body, headers })).json()) as Envelope<T>;
  };
  const body = JSON.stringify({ appId, fileExt: 'log', tag: {} });
  const timestamp = String(Date.now());
  const sign = digest(logSalt + body + timestamp);
  const { data: policy } = await post<LogPolicy>('policy', body, { timestamp, sign });
  // More than readBody would hold for one user (16,000,000 bytes), so this passes only where the
  // route reads the body itself.
  await fetch(policy.preSignedUrl, { method: 'PUT', body: Buffer.alloc(20_000_000, 'x') });
  const { data: id } = await post<string>('callback', policy.callbackBody);
  const shelf = join(data.folder, 'logs');
  expect(
    statSync(
      join(
        shelf,
        readdirSync(shelf).find((name) => name.startsWith(id))!,
      ),
    ).size,
  ).toBe(20_000_000);
});

test('a connection that asks a thousand things at once is closed', async () => {
  const socket = connect(services.host.settings.cdnPort, '127.0.0.1').on('error', () => {});
  let heard = '';
  socket.on('data', (text: Buffer) => (heard += text.toString()));
  socket.write('GET /nothing HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(1000));
  // Not `once` from node:events, which rejects on an 'error' that comes first, as a reset
  // connection brings.
  await new Promise((resolve) => socket.once('close', resolve));
  // Splitting gives one part more than there are answers, so at most 18 may have come out. The
  // fifth request still unanswered ends the connection, and those of one piece count together even
  // when answered quickly.
  expect(heard.split('HTTP/1.1 404').length).toBeLessThan(20);
});

// Only Linux tells it.
test.runIf(process.platform === 'linux')('who hangs up leaves no file of the page open', async () => {
  const { settings } = services.host;
  const film = join(data.folder, 'film.mp4');
  writeFileSync(film, Buffer.alloc(20_000_000));
  settings.pageDir = data.folder;
  const fileOf = (fd: string) => {
    try {
      return readlinkSync(join('/proc/self/fd', fd));
    } catch {
      // The listing opens a descriptor of its own, which is gone by the time its link is read.
      return 'closed meanwhile';
    }
  };
  const opened = () => readdirSync('/proc/self/fd').filter((fd) => fileOf(fd) === film);
  const sockets = Array.from({ length: 5 }, () => connect(settings.port, '127.0.0.1').on('error', () => {}));
  for (const socket of sockets) socket.write('GET /film.mp4 HTTP/1.1\r\nHost: x\r\n\r\n');
  await Promise.all(sockets.map((socket) => once(socket, 'readable')));
  // Without seeing all five open first, the empty list below would prove nothing.
  await expect.poll(opened).toHaveLength(5);
  for (const socket of sockets) socket.destroy();
  await expect.poll(opened).toEqual([]);
});

test('a user who opens one connection after the other loses his oldest, and nobody else loses his', async () => {
  const keep = async (name: string) => {
    const { uuid, rtmToken } = new Person(services, name, 'connections');
    const socket = connect(services.host.settings.port, '127.0.0.1').on('error', () => {});
    const headers = `Host: x\r\nx-orvana-uid: ${uuid}\r\nx-orvana-token: ${rtmToken}`;
    socket.write(`GET /v5/configs/regions HTTP/1.1\r\n${headers}\r\n\r\n`);
    await once(socket, 'data');
    return socket;
  };
  const amy = await keep('amy');
  const [oldest, ...others] = await Promise.all(Array.from({ length: 201 }, () => keep('eve')));
  const all = [oldest!, ...others];
  // One more than the 200 that a user may have. They are opened at the same time, so which one
  // counts as the oldest isn't known here; the test asks only that exactly one was closed.
  await expect.poll(() => all.filter(({ closed }) => closed)).toHaveLength(1);
  expect(amy.closed).toBe(false);
  for (const socket of [amy, ...all]) socket.destroy();
});

test('a request that stands still is given up, and takes no place from who has a token', async () => {
  const tom = await new Person(services, 'tom', 'waiting', Role.teacher).join();
  const { port } = services.host.settings;
  // Each sends 15,000 of 16,000 announced bytes and stops: 22,500,000 held, over the 16,000,000
  // for strangers together. The member's body is counted under his own name and still fits. The
  // held ones end after 10 s without movement.
  const held = Array.from({ length: 1500 }, () => {
    const socket = connect(port, '127.0.0.1').on('error', () => {});
    socket.write(
      `POST /rtm/access HTTP/1.1\r\nHost: x\r\nContent-Length: 16000\r\n\r\n${' '.repeat(15_000)}`,
    );
    return new Promise((resolve) => socket.once('close', resolve));
  });
  const body = { properties: { a: 'x'.repeat(1_000_000 - 1000) } };
  expect((await tom.edu('PUT', 'extApps/a/properties', body)).code).toBe(ReplyCode.ok);
  await Promise.all(held);
}, 40_000);

test('a member in debt is refused or read more slowly, and loses nothing', async () => {
  const amy = await new Person(services, 'amy', 'rates').join();
  const { boardId, boardToken } = ((await amy.checkIn()).data as unknown as CheckIn).board;
  const board = new BoardClient(services.address, boardId);
  await board.hello(boardToken);
  await board.write();
  const account = services.host.costs.payerNamed(amy.uuid);
  // Debt serves as milliseconds of rest between frames, so 1500 gives the pause that the 1000
  // measured below relies on.
  while (account.debt < 1500) account.pay(5_000_000);
  const begin = performance.now();
  expect((await amy.edu('GET', 'chat/messages')).code).toBe(ReplyCode.tooManyRequests);
  for (let c = 1; c <= 3; c++) await board.act(c, 'x');
  await board.write();
  expect(performance.now() - begin).toBeGreaterThan(1000);
  // Frames that arrive during a rest wait in line and are handed on in order, so the third act
  // still gets through.
  expect(board.heard.at(-1)).toMatchObject({ c: 3 });
  expect((await amy.edu('GET', 'chat/messages')).code).toBe(ReplyCode.ok);
});

// Opening brackets and commas count as values: six numbers make one bracket and five commas, 6,
// and a seventh number makes 7. The second row reaches exactly 6 values and 2 levels. Brackets
// within a text don't count, and an escaped quote doesn't end it; after an escaped backslash the
// quote does, and the lists behind it reach level 3.
test.each([
  ['[[[1]]]', true],
  ['[[1],[2],{"a":3}]', false],
  ['["[[[", "\\"[[["]', false],
  ['["\\\\",[[1]]]', true],
  ['[1,2,3,4,5,6]', false],
  ['[1,2,3,4,5,6,7]', true],
  ['["1,2,3,4,5,6,7"]', false],
])('%s has more than two levels, or more than six values: %s', (json, isOver) => {
  expect(isTangled(Buffer.from(json), { levels: 2, values: 6 })).toBe(isOver);
});
