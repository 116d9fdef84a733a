import { afterAll, beforeAll, expect } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import type { StreamInfo, ToastEvents } from '../../src/stores/contract';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { comeToClass, writeClassPage } from './class-page';

/** Ms. Two seconds suffice when the machine has nothing else to do. */
export const SOON = 15_000;

/** New pictures that show that a video moves. */
const MOVING = 3;

/** The page for all tests of a file, as the services want to know of it. */
export function useClassPage(): { PAGE_DIR: string } {
  const { folder, remove } = temporaryFolder();
  beforeAll(() => writeClassPage(folder));
  afterAll(remove);
  return { PAGE_DIR: folder };
}

export async function enter(person: Person, name: string, role: Role, room: string): Promise<void> {
  await comeToClass(person, name, role, room);
  await person.page.evaluate(() => member.join());
}

interface Opening {
  room: string;
  open: () => Promise<Person>;
}

/** Tom teaches; Amy and Ben stand on the podium, seen and heard like him. */
export async function openClass({ room, open }: Opening) {
  const [tom, amy, ben] = await Promise.all([open(), open(), open()]);
  await enter(tom, 'tom', Role.teacher, room);
  await Promise.all([enter(amy, 'amy', Role.student, room), enter(ben, 'ben', Role.student, room)]);
  for (const student of ['amy2', 'ben2'])
    await tom.page.evaluate((uuid) => member.small.teacherAcceptHandsUp(uuid), student);
  return { tom, amy, ben };
}

export const toldTo = ({ page }: Person): Promise<(string | undefined)[]> =>
  page.evaluate(() => [...member.told]);

export const untilTold = (person: Person, toast: keyof ToastEvents, timeout = SOON) =>
  expect.poll(() => toldTo(person), { timeout }).toContain(toast);

/** Pictures of somebody that the page has drawn so far; -1 while none is shown. */
const drawn = ({ page }: Person, name: string): Promise<number> =>
  page.evaluate((account) => {
    const video = document.querySelector<HTMLVideoElement>(`[data-name="${account}"] video`);
    return video?.getVideoPlaybackQuality().totalVideoFrames ?? -1;
  }, name);

/** `name` is what stands on the tile. */
export async function sees(viewer: Person, name: string, timeout = SOON): Promise<void> {
  let before = Number.POSITIVE_INFINITY;
  const isMoving = async () => {
    const now = await drawn(viewer, name);
    if (now >= 0) before = Math.min(before, now);
    return now - before >= MOVING;
  };
  await expect.poll(isMoving, { timeout, message: `a moving picture of "${name}"` }).toBe(true);
}

export const seesNothingOf = (viewer: Person, name: string, timeout = SOON) =>
  expect.poll(() => drawn(viewer, name), { timeout, message: `no picture of "${name}"` }).toBe(-1);

const tileOf = (
  { page }: Person,
  name: string,
): Promise<Pick<StreamInfo, 'audio' | 'micVolume'> | undefined> =>
  page.evaluate((account) => {
    const tiles = [member.scene.teacherStream, ...member.small.studentStreams];
    const tile = tiles.find((each) => each.account === account);
    return tile && { audio: tile.audio, micVolume: tile.micVolume };
  }, name);

/** The fake microphone beeps every second. */
export const hears = (listener: Person, name: string, timeout = SOON) =>
  expect
    .poll(async () => (await tileOf(listener, name))?.micVolume, {
      timeout,
      interval: 30,
      message: `"${name}" is heard`,
    })
    .toBeGreaterThan(0);

export const seesMuted = (viewer: Person, name: string, timeout = SOON) =>
  expect
    .poll(async () => (await tileOf(viewer, name))?.audio, { timeout, message: `"${name}" is muted` })
    .toBe(false);

/** What is captured now: labels of devices and screens whose light is on. */
export const captured = async (person: Person, kind: 'audio' | 'video'): Promise<string[]> =>
  (await person.tracks())
    .filter((track) => track.kind === kind && track.state === 'live')
    .map(({ label }) => label);
