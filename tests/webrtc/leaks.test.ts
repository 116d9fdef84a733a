import { expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient, publish } from './client-page';
import { useClientPage } from './use';

const VISITORS = 5;
const ROUNDS = 10;
/** After these everybody has sent and received. */
const FIRST_ROUNDS = 2;
/** Ms. Half a minute of work on two busy cores, and then some. */
const PATIENCE = 180_000;
const CHANNEL = 'visits';
/** The uid of somebody who stays. */
const HOST = 100;

const services = useServices({ env: useClientPage() });
const people = usePeople();

declare global {
  /** Ids of the timers that run in the page. */
  // eslint-disable-next-line no-var
  var running: Set<number>;
  // eslint-disable-next-line no-var
  var visitors: (typeof client)[];
}

function countTimers(): void {
  globalThis.running = new Set();
  for (const kind of ['Timeout', 'Interval'] as const) {
    const [set, clear] = [globalThis[`set${kind}`], globalThis[`clear${kind}`]];
    const start = (callback: () => void, delay?: number) => {
      const id = set(() => {
        if (kind === 'Timeout') running.delete(id);
        callback();
      }, delay) as unknown as number;
      running.add(id);
      return id;
    };
    const end = (id?: number) => {
      if (id !== undefined) running.delete(id);
      clear(id);
    };
    Object.assign(globalThis, { [`set${kind}`]: start, [`clear${kind}`]: end });
  }
}

/** The browser's own counters. That of connections is no use: it keeps closed ones alive now and then. */
const COUNTERS = ['AudioHandlers', 'JSEventListeners', 'Nodes', 'WorkerGlobalScopes'];

/** What the page holds once the browser has cleaned up. */
async function holdings({ page, context }: Person): Promise<Record<string, number>> {
  const session = await context.newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  await session.send('Performance.enable');
  const { metrics } = await session.send('Performance.getMetrics');
  await session.detach();
  const counts = metrics
    .filter(({ name }) => COUNTERS.includes(name))
    .map(({ name, value }) => [name, value]);
  return { ...Object.fromEntries(counts), timers: await page.evaluate(() => running.size) };
}

/** Less than before is fine: the browser cleans up when it likes. */
async function grownSince(before: Record<string, number>, person: Person): Promise<string[]> {
  const now = Object.entries(await holdings(person));
  return now.flatMap(([name, count]) =>
    count > before[name]! ? `${name}: ${before[name]} -> ${count}` : [],
  );
}

/**
 * All visitors come and go side by side, several times, and by turns one sends and the next receives.
 * Each opens his camera and microphone only once: the browser takes longer for that than for all the rest.
 */
async function visit({ page }: Person, rounds: number): Promise<void> {
  const tokens: string[] = [];
  for (let uid = 1; uid <= VISITORS; uid++)
    tokens.push(await services().token('rtc', { channel: CHANNEL, uid }));
  await page.evaluate(
    async ([appId, channel, keys, count, host]) => {
      const hostOf = async (visitor: typeof client) => {
        for (;;) {
          const user = visitor.remoteUsers.find(({ uid }) => uid === host);
          if (user?.hasAudio && user.hasVideo) return user;
          await new Promise((resolve) => setTimeout(resolve, 10));
        }
      };
      const receive = async (visitor: typeof client) => {
        const user = await hostOf(visitor);
        (await visitor.subscribe(user, 'video')).play(document.body);
        (await visitor.subscribe(user, 'audio')).play();
      };
      const capture = () => OrvanaRTC.createMicrophoneAndCameraTracks({}, { encoderConfig: '180p_1' });
      const captures = await Promise.all(visitors.map(capture));
      const visitOnce = async (visitor: typeof client, at: number, round: number) => {
        await visitor.join(appId, channel, keys[at]!, at + 1);
        await ((at + round) % 2 ? visitor.publish(captures[at]!) : receive(visitor));
        await visitor.leave();
      };
      for (let round = 0; round < count; round++)
        await Promise.all(visitors.map((visitor, at) => visitOnce(visitor, at, round)));
      for (const track of captures.flat()) track.close();
    },
    [services().settings.appId, CHANNEL, tokens, rounds, HOST] as const,
  );
}

it(
  `leaves nothing behind after ${VISITORS * ROUNDS} visits to a channel`,
  { timeout: PATIENCE },
  async () => {
    const [anna, ben] = [await openClient(services(), people), await openClient(services(), people)];
    await anna.page.evaluate((count) => {
      const create = () => OrvanaRTC.createClient({ mode: 'live', codec: 'vp8', role: 'host' });
      globalThis.visitors = Array.from({ length: count }, create);
    }, VISITORS);
    await anna.page.evaluate(countTimers);
    await join(services(), ben, CHANNEL, HOST);
    await publish(ben);
    // He has better things to do than to look at them all.
    await ben.page.evaluate(() => client.removeAllListeners('user-published'));
    // What the page makes only once is there after the first visits.
    await visit(anna, FIRST_ROUNDS);
    // Their sound lingers for a moment.
    await expect.poll(() => holdings(anna)).toMatchObject({ AudioHandlers: 0 });
    const idle = { ...(await holdings(anna)), timers: 0 };
    await visit(anna, ROUNDS - FIRST_ROUNDS);
    expect((await anna.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);
    expect((await anna.tracks()).filter(({ state }) => state === 'live')).toEqual([]);
    // The log of a join is sent a while after it.
    await expect.poll(() => grownSince(idle, anna), { timeout: 10_000 }).toEqual([]);
  },
);
