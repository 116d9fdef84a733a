import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startProcess } from '../../local-services/testing/process';
import { BizLogger } from '../services/biz-logger';
import { EduLogger } from '../session-core';
import { Role } from '../wire/rest';
import { Visit } from './room/visit';
import { Member } from './testing/member';

/** In a process of their own: what is open in this one belongs to the stores. */
let services: Awaited<ReturnType<typeof startProcess>>;
beforeAll(async () => {
  EduLogger.setLogLevel('None');
  BizLogger.setLogLevel(false);
  services = await startProcess({ GRACE_SECONDS: '0' });
  globalThis.LOCAL_SERVICES = { port: Number(new URL(services.address).port) };
});
afterAll(() => services.end('SIGTERM'));
afterEach(() => vi.restoreAllMocks());

const open = (): string[] =>
  process.getActiveResourcesInfo().filter((name) => name === 'Timeout' || name === 'TCPSocketWrap');

async function socketsAtService(): Promise<number> {
  const reply = await fetch(`${services.address}/test/state`);
  return ((await reply.json()) as { data: { rtm: { sockets: number } } }).data.rtm.sockets;
}

/** Idle connections for REST calls close after some seconds. */
const PATIENCE = { timeout: 20_000, interval: 20 };

/** What this test and its own questions keep open. */
let usual = 0;
const whatIsOpen = async () => ({ sockets: await socketsAtService(), here: open().length });
beforeAll(() => vi.waitFor(async () => (usual = (await whatIsOpen()).here), PATIENCE));

const nothingIsLeft = () =>
  vi.waitFor(async () => {
    const { sockets, here } = await whatIsOpen();
    if (sockets || here > usual)
      throw new Error(`${sockets} sockets at the service, ${here - usual} things here`);
    return true;
  }, PATIENCE);

/** Ends the class when the join's step `wanted` begins, or just as it succeeds. Counts the steps. */
function releaseAt(member: Member, wanted: number, moment: 'begins' | 'ends') {
  const steps = { seen: 0 };
  const { until } = Visit.prototype;
  vi.spyOn(Visit.prototype, 'until').mockImplementation(async function (this: Visit, step) {
    if (++steps.seen !== wanted) return until.call(this, step);
    if (moment === 'ends') await step;
    void member.store.destroy();
    return until.call(this, step);
  });
  return steps;
}

/** Joins and is released on the way. Null when the join has no such step. */
async function joinInVain(step: number, moment: 'begins' | 'ends'): Promise<object | null> {
  const member = await Member.named('tom', { role: Role.teacher });
  const steps = releaseAt(member, step, moment);
  await member.join();
  vi.restoreAllMocks();
  const { told, room, media, store } = member;
  const { channel, camera, microphone } = media;
  if (steps.seen >= step)
    return { told, joined: room.joined, loading: store.uiStore.loading, channel, camera, microphone };
  await store.destroy();
  return null;
}

test.each(['begins', 'ends'] as const)(
  'a room released when a step of its join %s is left for good, without a complaint',
  async (moment) => {
    const results: object[] = [];
    for (let step = 1, result; (result = await joinInVain(step, moment)); step++) results.push(result);
    expect(results.length).toBeGreaterThan(4);
    const nothing = {
      told: [],
      joined: false,
      loading: false,
      channel: undefined,
      camera: false,
      microphone: false,
    };
    expect(results).toEqual(results.map(() => nothing));
    expect(await nothingIsLeft()).toBe(true);
  },
);

/** The join opens the camera, and so does the stream's own event. */
test.each([1, 2])('a camera that opens after the room was released is closed again (%i)', async (held) => {
  const member = await Member.named('tom', { role: Role.teacher });
  let openings = 0;
  member.media.hold = async (operation) => {
    if (operation === 'openCamera' && ++openings === held) await member.store.destroy();
  };
  await member.join();
  await vi.waitFor(() => expect(member.media).toMatchObject({ camera: false, microphone: false }));
  expect(member.told).toEqual([]);
  expect(await nothingIsLeft()).toBe(true);
});

test('a class goes on without a camera', async () => {
  const member = await Member.named('tom', { role: Role.teacher });
  member.media.hold = (operation) =>
    operation === 'openCamera' ? Promise.reject(new Error('no camera')) : undefined;
  await member.join();
  expect([member.room.joined, member.told]).toEqual([true, ['toast.media_method_call_failed']]);
  await member.store.destroy();
});

test('whoever is refused learns why, and nothing stays open', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const tim = await Member.named('tim', { role: Role.teacher });
  await expect(tim.join()).rejects.toMatchObject({ errCode: '20403001' });
  expect(tim.told).toEqual(['generic-error-dialog']);
  expect(tim.media.calls).not.toContain('join');
  await tom.store.destroy();
  expect(await nothingIsLeft()).toBe(true);
});

test('fifty classes leave no timer and no socket behind', async () => {
  for (let i = 0; i < 50; i++) {
    // Fifty rooms: one board would put off whoever comes this often, for longer than this test waits.
    const member = await Member.inClass('tom', { role: Role.teacher, room: `math${i}x4` });
    await member.store.destroy();
  }
  expect(await nothingIsLeft()).toBe(true);
});
