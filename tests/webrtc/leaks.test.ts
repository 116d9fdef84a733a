import { expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient, publish } from './client-page';
import { useClientPage } from './use';

const VISITORS = 5;
const ROUNDS = 4;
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

/** All visitors come, send and receive, and go, side by side and several times. */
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
      const visitOnce = async (visitor: typeof client, at: number) => {
        await visitor.join(appId, channel, keys[at]!, at + 1);
        const tracks = await OrvanaRTC.createMicrophoneAndCameraTracks({}, { encoderConfig: '180p_1' });
        const [user] = await Promise.all([hostOf(visitor), visitor.publish(tracks)]);
        (await visitor.subscribe(user, 'video')).play(document.body);
        (await visitor.subscribe(user, 'audio')).play();
        await visitor.leave();
        for (const track of tracks) track.close();
      };
      for (let round = 0; round < count; round++) await Promise.all(visitors.map(visitOnce));
    },
    [services().settings.appId, CHANNEL, tokens, rounds, HOST] as const,
  );
}

it(`leaves nothing behind after ${VISITORS * ROUNDS} visits to a channel`, async () => {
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
  // What the page makes only once is there after the first visit.
  await visit(anna, 1);
  const idle = { ...(await holdings(anna)), timers: 0 };
  await visit(anna, ROUNDS);
  expect((await anna.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);
  expect((await anna.tracks()).filter(({ state }) => state === 'live')).toEqual([]);
  // The log of a join is sent a while after it.
  await expect.poll(() => holdings(anna), { timeout: 10_000 }).toEqual(idle);
});
