import { connect } from 'node:net';

// Somebody without a token who does his worst on every port, in a process of his own. It ends with its input.
const [port, cdnPort, reportPort, chunkPort] = process.argv.slice(2).map(Number);

/** Connections for each way of flooding; one that is closed is opened again at once. */
const LINES = 4;

const request = (line, body = '', more = '') =>
  Buffer.from(`${line} HTTP/1.1\r\nHost: localhost\r\n${more}Content-Length: ${body.length}\r\n\r\n${body}`);

/** A client's frame; its mask of zeros changes nothing. */
function frame(opcode, text) {
  const head = Buffer.from([0x80 | opcode, 0xff, ...Array.from({ length: 12 }, () => 0)]);
  head.writeUInt32BE(text.length, 6);
  return Buffer.concat([
    text.length ? head : Buffer.from([0x80 | opcode, 0x80, 0, 0, 0, 0]),
    Buffer.from(text),
  ]);
}

const times = (count, bytes) => Buffer.concat(Array.from({ length: count }, () => bytes));
const tower = (size) => '['.repeat(size / 2) + ']'.repeat(size / 2);
const records = (size) => `{"a":[${'{},'.repeat(size / 3)}{}]}`;

const UPGRADE =
  'Connection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n';
const FORM = 'Content-Type: multipart/form-data; boundary=b\r\n';
const FIELD = '--b\r\nContent-Disposition: form-data; name="parameter"\r\n\r\n{}\r\n';

const FRAMES = [
  frame(1, tower(6e6)),
  frame(2, tower(20e6)),
  frame(1, records(15_000)),
  times(5000, frame(9, '')),
];
const SOCKET_PATHS = ['/', '/rtm', `/v5/rooms/${'a'.repeat(32)}/socket`];

/** Port, what is sent again and again, and what comes first. */
const floods = [
  ...SOCKET_PATHS.flatMap((path) =>
    FRAMES.map((bytes) => [port, bytes, request(`GET ${path}`, '', UPGRADE)]),
  ),
  [port, request('POST /rtm/access', tower(1.9e6))],
  [port, request('POST /api/v1', records(1.9e6))],
  [port, request('POST /api/v1', records(15_000))],
  [port, request('PUT /storage/a', tower(20e6))],
  [port, times(1000, request('GET /settings.js'))],
  [reportPort, request('POST /events/messages', records(1.9e6))],
  [cdnPort, request('GET /publicFiles/xml/PresetShapeDefinitions.xml')],
  [cdnPort, times(1000, request('GET /dynamicConvert/a/info.json'))],
  [cdnPort, request('POST /', tower(20e6))],
  [chunkPort, request('POST /api/v1/chuck/upload', `${FIELD.repeat(15_000)}--b--`, FORM)],
  [chunkPort, request('POST /api/v1/chuck/download', tower(20e6), FORM)],
];

let connections = 0;

function flood(to, bytes, first) {
  const socket = connect(to, '127.0.0.1');
  const send = () => socket.write(bytes, (error) => error || setImmediate(send));
  socket.on('error', () => {}).once('close', () => flood(to, bytes, first));
  socket.resume().once('connect', () => {
    connections++;
    if (first) socket.once('data', send).write(first);
    else send();
  });
}

for (const one of floods) for (let i = 0; i < LINES; i++) flood(...one);
console.log('flooding');
process.stdin.resume().once('end', () => {
  console.log(`${floods.length * LINES} connections at a time, ${connections} in all`);
  process.exit();
});
