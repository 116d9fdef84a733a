import { Socket } from 'node:dgram';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { closeBrowser, openPerson, type Person } from '../tests/support/browser';
import { publish, subscribe, takeSeat, ticketFor } from '../tests/support/gateway';
import { blankPage, startServices, type Services } from '../tests/support/services';
import type { Row } from './row';

/** What one publisher's camera and microphone cost the media gateway, and how much later they arrive. */

const RECEIVERS = [1, 10, 20];
const STREAMS_EACH = 2;
const SETTLE_MS = 5000;
const MEASURE_MS = 10_000;
/** How often the process looks at the clock; more often would cost more than a receiver. */
const LOOP_TICK_MS = 10;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Of each frame of sound that came: when it left, and how many ms it took. */
declare global {
  // eslint-disable-next-line no-var
  var soundTimes: [left: number, took: number][];
}

/**
 * Runs inside a page, before it makes a connection. Each frame carries the time at which it left: the
 * clocks of all pages agree. Its content can't tell it from others, because the test sound repeats.
 */
function timeSound(): void {
  type Encoded = { createEncodedStreams(): ReadableWritablePair };
  const STAMP_BYTES = 8;
  const now = () => performance.timeOrigin + performance.now();
  const stamp = (data: ArrayBuffer) => {
    const stamped = new Uint8Array(data.byteLength + STAMP_BYTES);
    stamped.set(new Uint8Array(data), STAMP_BYTES);
    new DataView(stamped.buffer).setFloat64(0, now());
    return stamped.buffer;
  };
  const read = (data: ArrayBuffer) => {
    const left = new DataView(data).getFloat64(0);
    soundTimes.push([left, now() - left]);
    return data.slice(STAMP_BYTES);
  };
  const watch = (end: unknown, change: (data: ArrayBuffer) => ArrayBuffer) => {
    const { readable, writable } = (end as Encoded).createEncodedStreams();
    const note = new TransformStream<{ data: ArrayBuffer }>({
      transform(frame, controller) {
        frame.data = change(frame.data);
        controller.enqueue(frame);
      },
    });
    void readable.pipeThrough(note).pipeTo(writable);
  };
  const pass = (end: unknown) => {
    const { readable, writable } = (end as Encoded).createEncodedStreams();
    void readable.pipeTo(writable);
  };
  globalThis.soundTimes = [];
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super({ ...configuration, encodedInsertableStreams: true } as RTCConfiguration);
      this.addEventListener('track', ({ track, receiver }) =>
        track.kind === 'audio' ? watch(receiver, read) : pass(receiver),
      );
    }
    override addTransceiver(track: MediaStreamTrack | string, init?: RTCRtpTransceiverInit) {
      const transceiver = super.addTransceiver(track, init);
      if (typeof track !== 'string' && track.kind === 'audio') watch(transceiver.sender, stamp);
      else pass(transceiver.sender);
      return transceiver;
    }
  };
}

/** The same way without a gateway: two connections of one page. */
async function connectDirectly(): Promise<void> {
  const [from, to] = [new RTCPeerConnection(), new RTCPeerConnection()];
  from.onicecandidate = ({ candidate }) => void to.addIceCandidate(candidate ?? undefined);
  to.onicecandidate = ({ candidate }) => void from.addIceCandidate(candidate ?? undefined);
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  for (const track of stream.getTracks()) from.addTransceiver(track, { streams: [stream] });
  await from.setLocalDescription();
  await to.setRemoteDescription(from.localDescription!);
  await to.setLocalDescription();
  await from.setRemoteDescription(to.localDescription!);
}

/**
 * Ms from reading a datagram to the moment when each copy of it is with the system: the gateway's own
 * share, whatever the pages make of a busy machine. The function that comes back ends the watch.
 */
function timeForwarding(): () => number[] {
  const { emit, send } = Socket.prototype;
  const times: number[] = [];
  let read = 0;
  // RTP, and not the reports that share its port.
  const isMedia = (data: unknown) => Buffer.isBuffer(data) && data[0]! >> 6 === 2 && data[1]! >> 3 !== 25;
  Socket.prototype.emit = function (this: Socket, ...args: unknown[]) {
    if (args[0] === 'message' && isMedia(args[1])) read = performance.now();
    return Reflect.apply(emit, this, args) as boolean;
  };
  Socket.prototype.send = function (this: Socket, ...args: unknown[]) {
    const since = read;
    Reflect.apply(send, this, args);
    if (isMedia(args[0])) setImmediate(() => times.push(performance.now() - since));
  };
  return () => {
    Object.assign(Socket.prototype, { emit, send });
    return times;
  };
}

const part = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? NaN;

/** Of the frames that left after `since`: while twenty pages connect, the machine has no time for them. */
async function delays(receivers: Person[], since = 0): Promise<number[]> {
  const all = await Promise.all(receivers.map(({ page }) => page.evaluate(() => soundTimes)));
  return all.flat().flatMap(([left, took]) => (left >= since ? [took] : []));
}

async function open(services: Services): Promise<Person> {
  const person = await openPerson(services.origin);
  await person.page.evaluate(timeSound);
  return person;
}

async function direct(services: Services): Promise<number> {
  const person = await open(services);
  await person.page.evaluate(connectDirectly);
  await wait(SETTLE_MS);
  const delay = part(await delays([person]), 0.5);
  await person.close();
  return delay;
}

async function measure(services: Services, count: number, directDelay: number): Promise<Row[]> {
  const channel = `${count} receivers`;
  const people = await Promise.all(Array.from({ length: count + 1 }, () => open(services)));
  const [publisher, ...receivers] = people;
  for (const [uid, person] of people.entries())
    await takeSeat(person, channel, await ticketFor(services, channel, uid + 1));
  await publish(publisher!);
  await Promise.all(receivers.map((person) => subscribe(person, 1)));
  await wait(SETTLE_MS);
  const loop = monitorEventLoopDelay({ resolution: LOOP_TICK_MS });
  loop.enable();
  const start = Date.now();
  const endWatch = timeForwarding();
  const before = process.cpuUsage();
  await wait(MEASURE_MS);
  const { user, system } = process.cpuUsage(before);
  const cpu = (user + system) / 1000 / MEASURE_MS;
  loop.disable();
  const inside = endWatch();
  const late = await delays(receivers, start);
  await Promise.all(people.map((person) => person.close()));
  const added = (share: number) => `${(part(late, share) - directDelay).toFixed(1)} ms`;
  const name = `1 publisher, ${count} ${count === 1 ? 'receiver' : 'receivers'}`;
  const percent = (share: number) => `${(100 * share).toFixed(2)} % of a core`;
  return [
    {
      name: `${name}: CPU for each forwarded stream`,
      value: percent(cpu / count / STREAMS_EACH),
      note: `${percent(cpu)} in all`,
    },
    {
      name: `${name}: added delay`,
      value: added(0.5),
      note: `99 of 100 within ${added(0.99)}; 50 ms at most`,
    },
    {
      name: `${name}: of that inside the gateway`,
      value: `${part(inside, 0.5).toFixed(1)} ms`,
      note: `99 of 100 within ${part(inside, 0.99).toFixed(1)} ms; its loop was up to ${(loop.percentile(99) / 1e6 - LOOP_TICK_MS).toFixed(1)} ms late`,
    },
  ];
}

export default async function (): Promise<Row[]> {
  const services = await startServices({ page: blankPage, env: { GRACE_SECONDS: '0' } });
  const directDelay = await direct(services);
  const rows: Row[] = [];
  for (const count of RECEIVERS) rows.push(...(await measure(services, count, directDelay)));
  await closeBrowser();
  await services.close();
  return rows;
}
