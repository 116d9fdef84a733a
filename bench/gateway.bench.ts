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

/** When each frame of sound left and came, by its content: the clocks of all pages agree. */
type Times = Record<string, number>;
declare global {
  // eslint-disable-next-line no-var
  var soundTimes: { sent: Times; received: Times };
}

/** Runs inside a page, before it makes a connection. */
function timeSound(): void {
  type Encoded = { createEncodedStreams(): ReadableWritablePair };
  const now = () => performance.timeOrigin + performance.now();
  const watch = (end: unknown, times: Times) => {
    const { readable, writable } = (end as Encoded).createEncodedStreams();
    const note = new TransformStream<{ data: ArrayBuffer }>({
      transform(frame, controller) {
        times[new Uint8Array(frame.data).join()] ??= now();
        controller.enqueue(frame);
      },
    });
    void readable.pipeThrough(note).pipeTo(writable);
  };
  const pass = (end: unknown) => {
    const { readable, writable } = (end as Encoded).createEncodedStreams();
    void readable.pipeTo(writable);
  };
  const times = (globalThis.soundTimes = { sent: {}, received: {} });
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super({ ...configuration, encodedInsertableStreams: true } as RTCConfiguration);
      this.addEventListener('track', ({ track, receiver }) =>
        track.kind === 'audio' ? watch(receiver, times.received) : pass(receiver),
      );
    }
    override addTransceiver(track: MediaStreamTrack | string, init?: RTCRtpTransceiverInit) {
      const transceiver = super.addTransceiver(track, init);
      if (typeof track !== 'string' && track.kind === 'audio') watch(transceiver.sender, times.sent);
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

const part = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)] ?? NaN;

async function delays(publisher: Person, receivers: Person[]): Promise<number[]> {
  const { sent } = await publisher.page.evaluate(() => soundTimes);
  const all = await Promise.all(receivers.map(({ page }) => page.evaluate(() => soundTimes.received)));
  return all.flatMap((received) =>
    Object.entries(received).flatMap(([content, at]) => (sent[content] ? [at - sent[content]] : [])),
  );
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
  const delay = part(await delays(person, [person]), 0.5);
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
  const before = process.cpuUsage();
  await wait(MEASURE_MS);
  const { user, system } = process.cpuUsage(before);
  const cpu = (user + system) / 1000 / MEASURE_MS;
  loop.disable();
  const late = await delays(publisher!, receivers);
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
      note: `99 of 100 within ${added(0.99)}; the gateway's own loop was up to ${(loop.percentile(99) / 1e6 - LOOP_TICK_MS).toFixed(1)} ms late`,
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
