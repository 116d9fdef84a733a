/*
 * Measures what the client costs in a browser page, beside a bare page that talks to the same
 * gateway by itself. `measure` writes the client page, starts the services on it and runs three
 * comparisons one after the other: the time to the first remote picture, the main thread's work
 * while sending, and the same while receiving. Each comparison yields two numbers, the client's
 * first, and `compare` turns them into the note of a row. Joiners and receivers find their senders
 * ready, because `crowd` resolves after its last member has published.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { closeBrowser, openPerson, type Person } from '../tests/support/browser';
import { takeSeat, ticketFor } from '../tests/support/gateway';
import { spawnServices, type ServicesProcess } from '../tests/support/services';
import { join, openClient, publish, writeClientPage } from '../tests/webrtc/client-page';
import type { Row } from './row';

/**
 * An odd count, so the median is a time that was really measured: index floor(15 / 2) = 7, the
 * eighth of the sorted values.
 */
const JOINS = 15;
const RECEIVED = 16;
/** Ms over which the main thread's work is summed up, after the page has settled. */
const MEASURED = 8000;
const SETTLING = 4000;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Sorts a copy, so the caller's list keeps its order. The list must not be empty.
 */
function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)]!;
}

/** Runs in the page. Resolves with the time of the first picture that any video element of it shows. */
function firstPicture(): Promise<number> {
  return new Promise((resolve) => {
    // `look` runs again at each change of the page and meets the same elements, which need one
    // request each.
    const seen = new Set<HTMLVideoElement>();
    const look = () => {
      for (const video of document.querySelectorAll('video')) {
        if (seen.has(video)) continue;
        seen.add(video);
        video.requestVideoFrameCallback(() => {
          // `observer` is declared further down, but this runs at a later frame, when it has its
          // value. Should a second element show a picture too, its call to `resolve` changes
          // nothing.
          observer.disconnect();
          resolve(performance.now());
        });
      }
    };
    const observer = new MutationObserver(look);
    observer.observe(document.body, { childList: true, subtree: true });
    // The observer reports only later changes, so videos that are in the page already need this
    // first look.
    look();
  });
}

class Measurement {
  constructor(private readonly services: ServicesProcess) {}

  /**
   * An arrow function, because it is handed on as a bare value and must keep its `this`.
   */
  open = (): Promise<Person> => openPerson(this.services.origin);

  /** Its log costs more than its work while a test watches the console. */
  async openClient(): Promise<Person> {
    const person = await openClient(this.services, { open: this.open });
    await person.page.evaluate(() => OrvanaRTC.setLogLevel(4));
    return person;
  }

  /** Ms from the call of `join` to the first picture of somebody who is there already. */
  async joinWithClient(channel: string, uid: number): Promise<number> {
    // The page is opened and the token fetched before the clock starts, so neither counts as
    // joining time.
    const person = await this.openClient();
    const token = await this.services.token('rtc', { channel, uid });
    const seat = [this.services.settings.appId, channel, token, uid] as const;
    // The function travels as source text and is evaluated in the page. It may therefore use
    // nothing of this module, only its own variables and what a browser offers.
    await person.page.evaluate(`globalThis.firstPicture = ${String(firstPicture)}`);
    const time = await person.page.evaluate(async (args) => {
      const start = performance.now();
      // The watch begins before the join, or a picture shown during the join could be missed.
      // Start and end come from the same page's clock: a start at 1000 and a picture at 1420 give
      // 420 ms.
      const shown = (globalThis as unknown as { firstPicture: typeof firstPicture }).firstPicture();
      await client.join(...args);
      return (await shown) - start;
    }, seat);
    await person.close();
    return time;
  }

  /** The same with nothing but a socket and a connection of the browser. */
  async joinBare(channel: string, uid: number): Promise<number> {
    const person = await this.open();
    const key = await this.services.token('rtc', { channel, uid });
    const { installGatewayClient } = await import('../tests/support/gateway-page');
    await person.page.evaluate(installGatewayClient, { channel, codec: 'vp8' });
    await person.page.evaluate(`globalThis.firstPicture = ${String(firstPicture)}`);
    const time = await person.page.evaluate(
      async (request) => {
        // From here on everything counts: the request for the ticket, the join, the wait for the
        // sender and the subscription.
        const start = performance.now();
        const shown = (globalThis as unknown as { firstPicture: typeof firstPicture }).firstPicture();
        const body = JSON.stringify(request);
        const answer = await fetch('/api/v1?action=wrtc_gateway', { method: 'POST', body });
        const { addresses } = (await answer.json()) as { addresses: { ticket: string }[] };
        await gateway.join(addresses[0]!.ticket);
        // The sender has uid 1 in this channel. The empty timeout gives the thread back between
        // two looks; without it the loop would block the page and the push could never come in.
        while (!gateway.pushes.includes('ON_ADD_VIDEO_STREAM 1'))
          await new Promise((resolve) => setTimeout(resolve));
        await gateway.subscribe(1, { audio: true, video: true });
        return (await shown) - start;
      },
      { key, cname: channel, uid },
    );
    await person.close();
    return time;
  }

  /** Ms of work on the page's main thread in each second. */
  async load({ page, context }: Person): Promise<number> {
    // Work that belongs to starting up should be over before the first reading.
    await wait(SETTLING);
    const session = await context.newCDPSession(page);
    await session.send('Performance.enable');
    const work = async () => {
      const { metrics } = await session.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'TaskDuration')!.value;
    };
    const before = await work();
    await wait(MEASURED);
    // `TaskDuration` is a running total in seconds, hence two readings and their difference. The
    // divisor is 8000 / 1e6 = 0.008, so 0.4 s of work within the 8 s gives 50 ms per second.
    return ((await work()) - before) / (MEASURED / 1e6);
  }

  async sendWithClient(): Promise<number> {
    const person = await this.openClient();
    await join(this.services, person, 'send', 1);
    await publish(person);
    return this.loadAndClose(person);
  }

  async sendBare(): Promise<number> {
    const person = await this.open();
    await takeSeat(person, 'send bare', await ticketFor(this.services, 'send bare', 1));
    await person.page.evaluate(() => gateway.publish({ audio: true, video: true }));
    return this.loadAndClose(person);
  }

  /** One page in which many people send a small picture each. */
  async crowd(channel: string, size = RECEIVED): Promise<Person> {
    const person = await this.openClient();
    const tokens: string[] = [];
    // Tokens are made on this side, since the page cannot reach `services`. Uids start at 1, and
    // the page joins with `at + 1`, so each key meets the uid it was made for.
    for (let uid = 1; uid <= size; uid++) tokens.push(await this.services.token('rtc', { channel, uid }));
    await person.page.evaluate(
      async ([appId, name, keys]) => {
        const video = { width: 320, height: 240, frameRate: 15 };
        const stream = await navigator.mediaDevices.getUserMedia({ video });
        for (const [at, key] of keys.entries()) {
          const member = OrvanaRTC.createClient({ mode: 'live', codec: 'vp8', role: 'host' });
          await member.join(appId, name, key, at + 1);
          // One camera stream serves the whole crowd. A clone gives each member a track of its
          // own, which can end without ending the others.
          const mediaStreamTrack = stream.getVideoTracks()[0]!.clone();
          await member.publish(OrvanaRTC.createCustomVideoTrack({ mediaStreamTrack }));
        }
      },
      [this.services.settings.appId, channel, tokens] as const,
    );
    return person;
  }

  async receiveWithClient(): Promise<number> {
    const crowd = await this.crowd('crowd');
    const person = await this.openClient();
    // Uid 100 lies outside the crowd's 1 to 16.
    await join(this.services, person, 'crowd', 100);
    const load = await this.loadAndClose(person);
    await crowd.close();
    return load;
  }

  async receiveBare(): Promise<number> {
    const crowd = await this.crowd('crowd bare');
    const person = await this.open();
    await takeSeat(person, 'crowd bare', await ticketFor(this.services, 'crowd bare', 100));
    await person.page.evaluate(async (count) => {
      // The same uids that `crowd` hands out. Its members publish no sound, so none is asked for.
      for (let uid = 1; uid <= count; uid++) await gateway.subscribe(uid, { audio: false, video: true });
    }, RECEIVED);
    const load = await this.loadAndClose(person);
    await crowd.close();
    return load;
  }

  private async loadAndClose(person: Person): Promise<number> {
    const load = await this.load(person);
    // Read after the measurement, so that the question adds nothing to the load. A video without a
    // decoded frame would make the load look too low, so the run fails instead of reporting it.
    const pictures = await person.framesDecoded();
    if (pictures.some((count) => count === 0)) throw new Error(`a picture is missing: ${pictures.join()}`);
    await person.close();
    return load;
  }
}

const ms = (value: number) => `${value.toFixed(1)} ms`;
const compare = (own: number, bare: number) => `bare connection: ${ms(bare)}, ${percent(own / bare - 1)}`;
/**
 * `toFixed` brings the minus along, but a plus has to be added. With own 120 and bare 100 the
 * share is 0.2 and the text "+20 %"; with own 90 it is "-10 %".
 */
const percent = (share: number) => `${share < 0 ? '' : '+'}${(share * 100).toFixed(0)} %`;

async function measureJoins(measurement: Measurement): Promise<Row> {
  const sender = await measurement.crowd('joins', 1);
  const [own, bare]: [number[], number[]] = [[], []];
  // Both kinds take turns, so a machine that grows slower during the run weighs on both. The uids
  // 100 and 200 differ from each other and from the sender's 1.
  for (let round = 0; round < JOINS; round++) {
    own.push(await measurement.joinWithClient('joins', 100));
    bare.push(await measurement.joinBare('joins', 200));
  }
  await sender.close();
  const name = 'Join to first remote picture, median';
  return { name, value: ms(median(own)), note: compare(median(own), median(bare)) };
}

/** The client beside a page that uses the same gateway with the browser's own means. */
export default async function measure(): Promise<Row[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'webrtc-bench-'));
  await writeClientPage(folder);
  const services = await spawnServices({ PAGE_DIR: folder });
  const measurement = new Measurement(services);
  try {
    const joins = await measureJoins(measurement);
    // The two are awaited in order and not started together, or each would disturb the other's
    // measurement.
    const sending = [await measurement.sendWithClient(), await measurement.sendBare()] as const;
    const receiving = [await measurement.receiveWithClient(), await measurement.receiveBare()] as const;
    return [
      joins,
      { name: 'Main thread per second, sending', value: ms(sending[0]), note: compare(...sending) },
      {
        name: `Main thread per second, ${RECEIVED} received videos`,
        value: ms(receiving[0]),
        note: compare(...receiving),
      },
    ];
  } finally {
    // Pages go first, then the services they are connected to, and last the folder that the
    // services were given.
    await closeBrowser();
    await services.close();
    await rm(folder, { recursive: true, force: true });
  }
}
