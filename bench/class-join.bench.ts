import { temporaryFolder } from '../local-services/testing/services';
import { Role } from '../src/wire/rest';
import { comeToClass, writeClassPage } from '../tests/media/class-page';
import { closeBrowser, openPerson } from '../tests/support/browser';
import { startServices } from '../tests/support/services';
import type { Row } from './row';

const RUNS = 20;
const ROOM = 'bench';

/** Ms from the click to the end of each step. */
interface Join {
  checkIn: number;
  messaging: number;
  rtcJoin: number;
  firstFrame: number;
}

/** Runs in the student's page. */
async function joinAndLook(): Promise<Join> {
  const { store } = member;
  const { eduManager, mediaService } = store;
  const times = { checkIn: 0, messaging: 0, rtcJoin: 0 };
  const start = performance.now();
  const since = () => performance.now() - start;
  const [login, joinChannel] = [eduManager.login.bind(eduManager), mediaService.join.bind(mediaService)];
  eduManager.login = (userUuid) => {
    times.checkIn = since();
    return login(userUuid);
  };
  mediaService.join = async (join) => {
    times.messaging = since();
    await joinChannel(join);
    times.rtcJoin = since();
  };
  const firstFrame = new Promise<number>((resolve) => {
    const look = () => {
      const video = document.querySelector<HTMLVideoElement>('[data-name="tom"] video');
      if (video) video.requestVideoFrameCallback(() => resolve(since()));
      else requestAnimationFrame(look);
    };
    look();
  });
  await member.join();
  return { ...times, firstFrame: await firstFrame };
}

async function join(origin: string, name: string): Promise<Join> {
  const student = await openPerson(origin);
  await comeToClass(student, name, Role.student, ROOM);
  const times = await student.page.evaluate(joinAndLook);
  await student.close();
  return times;
}

const percentile = (values: number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.ceil(values.length * part) - 1]!;

function row(name: string, values: number[], note?: string): Row {
  const [half, most] = [percentile(values, 0.5), percentile(values, 0.95)];
  return { name, value: `${half.toFixed(0)} / ${most.toFixed(0)} ms`, note };
}

/** From a student's click to the teacher's first picture: 50th and 95th percentile. */
export default async function measure(): Promise<Row[]> {
  const { folder, remove } = temporaryFolder();
  await writeClassPage(folder);
  const services = await startServices({ env: { PAGE_DIR: folder } });
  const teacher = await openPerson(services.origin);
  await comeToClass(teacher, 'tom', Role.teacher, ROOM);
  await teacher.page.evaluate(() => member.join());
  const joins: Join[] = [];
  for (let run = 0; run < RUNS; run++) joins.push(await join(services.origin, `amy${run}`));
  await closeBrowser();
  await services.close();
  remove();
  return [
    row(
      'class join',
      joins.map(({ firstFrame }) => firstFrame),
      `${RUNS} runs, 50th / 95th percentile; goal: under 1 s`,
    ),
    row(
      '  check-in',
      joins.map(({ checkIn }) => checkIn),
    ),
    row(
      '  messaging and room',
      joins.map(({ checkIn, messaging }) => messaging - checkIn),
    ),
    row(
      '  RTC join',
      joins.map(({ messaging, rtcJoin }) => rtcJoin - messaging),
    ),
    row(
      '  first frame',
      joins.map(({ rtcJoin, firstFrame }) => firstFrame - rtcJoin),
    ),
  ];
}
