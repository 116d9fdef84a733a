/*
 * Measures joining a big class and applying 10,000 messages to it, with the share of the time that
 * goes to the stores. The services run as a process of their own on a temporary folder. Students
 * fill the room, then a teacher joins from this process, and the messages go straight into her
 * channel intake, not through the services. To tell the stores from the model, the bus's emit is
 * replaced by a timed one during a run, and the turn after each batch is timed too.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { autorun } from 'mobx';
import { createHost } from '../local-services/host';
import { readSettings } from '../local-services/settings';
import { Person } from '../local-services/testing/person';
import { startProcess } from '../local-services/testing/process';
import { BizLogger } from '../src/services/biz-logger';
import { EduLogger } from '../src/session-core';
import { channelIntake } from '../src/session-core/room/channel-intake';
import type { EduDataController } from '../src/session-core/room/data-controller';
import { loadWhiteboard } from '../src/stores';
import { Member } from '../src/stores/testing/member';
import { Role, RoomType } from '../src/wire/rest';
import type { Row } from './row';

const MESSAGES = 10_000;
const RUNS = 5;
/** What a busy class sends while one run of messages waits for its time. */
const PER_RUN = 100;
/** People who enter at the same time. */
const AT_ONCE = 25;

type Services = ConstructorParameters<typeof Person>[0];

async function fill(services: Services, room: string, students: number): Promise<void> {
  for (let i = 0; i < students; i += AT_ONCE) {
    // Each batch waits for the one before: 60 students would come as 25, 25 and 10.
    const some = Array.from({ length: Math.min(AT_ONCE, students - i) }, async (_, k) => {
      const person = new Person(services, `student${i + k}`, room, Role.student, RoomType.bigClass);
      await person.checkIn();
      await person.enter();
    });
    await Promise.all(some);
  }
}

/** Cameras switched, and people whose records change. */
function textsFor(data: EduDataController): string[] {
  const users = data.userList.map(({ user }) => user);
  return Array.from({ length: MESSAGES }, (_, i) => {
    // Goes on from where the model stands, as all runs share one: at 7, the texts are numbered 8
    // to 10,007.
    const sequence = data.curSeqId! + 1 + i;
    const { userUuid, userName, role } = users[i % users.length]!;
    const person = { userUuid, userName, role };
    const stream = { streamUuid: String(900_000 + (i % users.length)), streamName: '', state: 1 };
    const sources = { videoSourceType: 1, audioSourceType: 1, videoState: i % 2, audioState: 1 };
    const user = { ...person, userProperties: { n: i }, streamUuid: '1', state: 1, type: 1, streams: [] };
    const message =
      i % 2
        ? { cmd: 40, data: { ...stream, ...sources, action: 2, fromUser: person, operator: {}, cause: {} } }
        : { cmd: 20, data: { onlineUsers: [user], offlineUsers: [], operator: {}, cause: {} } };
    return JSON.stringify({ sequence, version: 1, ...message });
  });
}

interface Times {
  all: number;
  /** Listeners, and what they leave for the end of a run. */
  stores: number;
}

/** From the texts as they arrive to the lists that the screens read, in ms. */
async function timesToApply(member: Member, data: EduDataController): Promise<Times> {
  const texts = textsFor(data);
  const channelName = data.roomUuid!;
  const hear = channelIntake(channelName, data);
  const { bus } = member.scene.roomManager!;
  const { emit } = bus;
  const times = { all: 0, stores: 0 };
  const timed = (...event: Parameters<typeof emit>): boolean => {
    const begin = performance.now();
    // emit was taken off the bus as a plain function, so the bus has to be handed to it as its
    // this.
    const heard = emit.apply(bus, event);
    times.stores += performance.now() - begin;
    return heard;
  };
  bus.emit = timed as typeof emit;
  const begin = performance.now();
  for (let i = 0; i < texts.length; i += PER_RUN) {
    for (const text of texts.slice(i, i + PER_RUN))
      hear({
        channelName,
        memberId: 'server',
        messagePros: {} as never,
        message: { messageType: 'TEXT', text },
      });
    data.BatchUpdateData();
    const applied = performance.now();
    // The stores follow right after the model.
    await Promise.resolve();
    times.stores += performance.now() - applied;
  }
  times.all = performance.now() - begin;
  // Without this the next run would wrap the timed emit of the last one.
  bus.emit = emit;
  return times;
}

/** The first runs only warm the machine up. */
async function bestTimes(member: Member, data: EduDataController): Promise<Times> {
  const runs: Times[] = [];
  while (runs.length < RUNS) runs.push(await timesToApply(member, data));
  // Both figures come from the same run, the one with the least total, so that the share worked
  // out from them fits.
  return runs.reduce((best, run) => (run.all < best.all ? run : best));
}

async function measureClass(services: Services, students: number): Promise<Row[]> {
  const room = `bench${students}`;
  await fill(services, room, students);
  const teacher = await Member.named('tom', { room, role: Role.teacher, roomType: RoomType.bigClass });
  // Making the Member isn't counted, only her joining.
  const begin = performance.now();
  await teacher.join();
  const joined = performance.now() - begin;
  const people = teacher.scene.userList.length;
  // With people missing, the join would look fast and the later figures would belong to a smaller
  // class.
  if (people !== students + 1) throw new Error(`the roster has ${people} people`);

  const { data } = teacher.scene.roomManager!;
  // Something has to observe the roster, as a screen would, or MobX has no reason to work it out
  // anew after a change.
  const closeRoster = autorun(() => teacher.small.bigClassUserList.length);
  const { all, stores } = await bestTimes(teacher, data!);
  closeRoster();
  await teacher.store.destroy();

  // 300 ms of 1200 give 25 %.
  const share = `${Math.round((stores / all) * 100)} % of it in the stores, with an open roster`;
  return [
    { name: `join a class of ${students}: check-in to filled roster`, value: `${joined.toFixed(0)} ms` },
    { name: `apply ${MESSAGES} messages, ${students} students`, value: `${all.toFixed(0)} ms`, note: share },
  ];
}

/** What the stores cost in a big class. */
export default async function measure(): Promise<Row[]> {
  EduLogger.setLogLevel('None');
  BizLogger.setLogLevel(false);
  const folder = mkdtempSync(path.join(tmpdir(), 'classroom-bench-'));
  // The process and the host below have to agree on the folder, so both get these settings.
  const env = { DATA_DIR: folder, GRACE_SECONDS: '600' };
  const services = await startProcess(env);
  // Has to stand before a Member is made, who is given a room but no address.
  globalThis.LOCAL_SERVICES = { port: Number(new URL(services.address).port) };
  try {
    const host = createHost(readSettings(env));
    const place = { address: services.address, host };
    // The whiteboard's code comes with the first class, and is compiled here on the way.
    await loadWhiteboard();
    // This class only warms the machine up: its rows are thrown away.
    await measureClass(place, 10);
    return [...(await measureClass(place, 50)), ...(await measureClass(place, 500))];
  } finally {
    // The process ends first, since the folder it was given is removed next.
    await services.end('SIGTERM');
    rmSync(folder, { recursive: true, force: true });
  }
}
