import { expect } from 'vitest';
import type { StreamInfo } from '../../src/stores/scene/stream-info';
import type { ToastEvents } from '../../src/stores/ui/events';
import { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { usePage } from '../support/use';
import { comeToClass, writeClassPage } from './class-page';

/** Ms. Two seconds suffice when the machine has nothing else to do. */
export const SOON = 15_000;

/** New pictures that show that a video moves. */
const MOVING = 3;

export const useClassPage = () => usePage(writeClassPage);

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

const levelOf = async (listener: Person, name: string): Promise<number> =>
  (await tileOf(listener, name))?.micVolume ?? 0;

export const hears = (listener: Person, name: string, timeout = SOON) =>
  expect
    .poll(() => levelOf(listener, name), { timeout, interval: 30, message: `"${name}" is heard` })
    .toBeGreaterThan(0);

/** Ms after which nothing is left of a beep. The fake microphones give two a second. */
const FADED = 1500;
const BEEP = 0.1;

/** Lets what was heard before die away first. */
export async function hearsNextBeep(listener: Person, name: string): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, FADED));
  const options = { timeout: SOON, interval: 30, message: `a beep of "${name}"` };
  await expect.poll(() => levelOf(listener, name), options).toBeGreaterThan(BEEP);
}

export const seesMuted = (viewer: Person, name: string, timeout = SOON) =>
  expect
    .poll(async () => (await tileOf(viewer, name))?.audio, { timeout, message: `"${name}" is muted` })
    .toBe(false);

/** What is captured now: labels of devices and screens whose light is on. */
export const captured = async (person: Person, kind: 'audio' | 'video'): Promise<string[]> =>
  (await person.tracks())
    .filter((track) => track.kind === kind && track.state === 'live')
    .map(({ label }) => label);
