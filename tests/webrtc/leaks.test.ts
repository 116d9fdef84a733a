import { expect, it } from 'vitest';
import type { Person } from '../support/browser';
import { usePeople, useServices } from '../support/use';
import { join, openClient, publish } from './client-page';
import { useClientPage } from './use';

const ROUNDS = 50;
const CHANNEL = 'visits';

const services = useServices({ env: useClientPage() });
const people = usePeople();

declare global {
  /** Ids of the timers that run in the page. */
  // eslint-disable-next-line no-var
  var running: Set<number>;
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

/** Somebody comes, sends and receives, and goes. */
async function visit({ page }: Person, rounds: number): Promise<void> {
  const token = await services().token('rtc', { channel: CHANNEL, uid: 1 });
  const seat = [services().settings.appId, CHANNEL, token, 1] as const;
  await page.evaluate(
    async ([seat, count]) => {
      for (let round = 0; round < count; round++) {
        const published = new Promise<void>((resolve) => client.once('user-published', () => resolve()));
        await client.join(...seat);
        const tracks = await OrvanaRTC.createMicrophoneAndCameraTracks();
        await Promise.all([client.publish(tracks), published]);
        const [user] = client.remoteUsers;
        (await client.subscribe(user!, 'video')).play(document.body);
        (await client.subscribe(user!, 'audio')).play();
        await client.leave();
        for (const track of tracks) track.close();
      }
    },
    [seat, rounds] as const,
  );
}

it(`leaves nothing behind after ${ROUNDS} visits to a channel`, async () => {
  const [anna, ben] = [await openClient(services(), people), await openClient(services(), people)];
  await anna.page.evaluate(countTimers);
  await anna.page.evaluate(() => client.removeAllListeners('user-published'));
  await join(services(), ben, CHANNEL, 2);
  await publish(ben);
  // What the page makes only once is there after the first visit.
  await visit(anna, 1);
  const idle = { ...(await holdings(anna)), timers: 0 };
  await visit(anna, ROUNDS);
  expect((await anna.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);
  expect((await anna.tracks()).filter(({ state }) => state === 'live')).toEqual([]);
  // The log of a join is sent a while after it.
  await expect.poll(() => holdings(anna), { timeout: 10_000 }).toEqual(idle);
});
