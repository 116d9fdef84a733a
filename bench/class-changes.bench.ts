import { temporaryFolder } from '../local-services/testing/services';
import { Role } from '../src/wire/rest';
import { comeToClass, writeClassPage } from '../tests/media/class-page';
import { closeBrowser, openPerson, type Person } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

const RUNS = 5;

interface Change {
  name: string;
  /** Runs in the teacher's page. */
  make: () => Promise<void>;
  /** Runs in the student's page. */
  isSeen: (tile?: string) => boolean;
  tile?: string;
}

const isShown = (tile?: string): boolean => {
  const video = document.querySelector<HTMLVideoElement>(`[data-name="${tile}"] video`);
  return Boolean(video?.getVideoPlaybackQuality().totalVideoFrames);
};
const isGone = (tile?: string): boolean => !document.querySelector(`[data-name="${tile}"] video`);

/** Not by the tile's level, which is told only every two seconds. */
const isHeard = (): boolean =>
  member.scene.teacherStream.audio &&
  keptMedia.connections
    .flatMap((connection) => connection.getReceivers())
    .filter(({ track }) => track.kind === 'audio')
    .flatMap((receiver) => receiver.getSynchronizationSources())
    .some(({ timestamp }) => performance.timeOrigin + performance.now() - timestamp < 100);

const CHANGES: Change[] = [
  { name: 'camera off', make: () => member.scene.muteVideo('tom1'), isSeen: isGone, tile: 'tom' },
  { name: 'camera on', make: () => member.scene.unmuteVideo('tom1'), isSeen: isShown, tile: 'tom' },
  {
    name: 'microphone off',
    make: () => member.scene.muteAudio('tom1'),
    isSeen: () => !member.scene.teacherStream.audio,
  },
  {
    name: 'microphone on, until its sound is played',
    make: () => member.scene.unmuteAudio('tom1'),
    isSeen: isHeard,
  },
  {
    name: "the student's microphone off",
    make: () => member.scene.muteAudio('amy2'),
    isSeen: () =>
      keptMedia.tracks.every(({ kind, readyState }) => kind === 'video' || readyState === 'ended'),
  },
  {
    name: "the student's microphone on",
    make: () => member.scene.unmuteAudio('amy2'),
    isSeen: () => keptMedia.tracks.some(({ kind, readyState }) => kind === 'audio' && readyState === 'live'),
  },
  { name: 'screen shared', make: () => member.scene.startOrStopSharing(), isSeen: isShown, tile: 'screen' },
  { name: 'screen taken off', make: () => member.scene.startOrStopSharing(), isSeen: isGone, tile: 'screen' },
];

async function timeOf({ make, isSeen, tile }: Change, teacher: Person, student: Person): Promise<number> {
  const start = performance.now();
  const seen = student.page.waitForFunction(isSeen, tile).then(() => performance.now() - start);
  const [time] = await Promise.all([seen, teacher.page.evaluate(make)]);
  return time;
}

/** From a teacher's click to what a student's page shows of it. */
export default async function measure(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writeClassPage(folder);
  const services = await startServices({ env: { PAGE_DIR: folder } });
  const [teacher, student] = [await openPerson(services.origin), await openPerson(services.origin)];
  await comeToClass(teacher, 'tom', Role.teacher, 'bench');
  await teacher.page.evaluate(() => member.join());
  await comeToClass(student, 'amy', Role.student, 'bench');
  await student.page.evaluate(() => member.join());
  await teacher.page.evaluate(() => member.small.teacherAcceptHandsUp('amy2'));
  await student.page.waitForFunction(() => keptMedia.tracks.length > 1);

  const times = CHANGES.map((): number[] => []);
  for (let run = 0; run < RUNS; run++)
    for (const [n, change] of CHANGES.entries()) times[n]!.push(await timeOf(change, teacher, student));
  await closeBrowser();
  await services.close();
  remove();
  return CHANGES.map(({ name }, n) => ({
    name,
    value: `${Math.max(...times[n]!).toFixed(0)} ms`,
    note: n ? undefined : `the slowest of ${RUNS}; goal: under 2 s`,
  }));
}
