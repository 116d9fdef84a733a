/*
 * Measures how long the room's data controller takes to apply 10,000 channel messages, with the
 * API faked and no network. A controller is filled from a made-up snapshot, then the message texts
 * go through the channel intake one after the other, and a last batch update ends the measured
 * time. Sequence numbers tie the parts together: the snapshot stands at 1, the messages run from 2
 * without a gap, and the controller must end at 10,001.
 */
import type { EduChannelMessage, StreamRecord, UserRecord } from '../src/wire/room';
import { EduLogger } from '../src/session-core';
import { channelIntake } from '../src/session-core/room/channel-intake';
import { EduDataController } from '../src/session-core/room/data-controller';
import type { EduEntryResult } from '../src/session-core/room/scene-api';
import type { Row } from './row';

const ROOM = 'math4';
const MESSAGES = 10_000;
/** The first runs only warm the machine up. */
const RUNS = 5;

const streamOf = (uuid: number, updateTime: number): StreamRecord => ({
  streamUuid: String(uuid),
  streamName: 'camera',
  videoSourceType: 1,
  audioSourceType: 1,
  videoState: updateTime % 2 ? 1 : 0,
  audioState: 1,
  state: 1,
  updateTime,
});

const userOf = (number: number, more: Partial<UserRecord> = {}): UserRecord => ({
  userUuid: `student${number}`,
  userName: `student ${number}`,
  role: 'audience',
  userProperties: {},
  streamUuid: String(100_000 + number),
  updateTime: 1,
  state: 1,
  type: 1,
  streams: [streamOf(100_000 + number, 1)],
  ...more,
});

/** What a lesson mostly consists of: cameras switched, people who go and come, a changed user. */
function messageOf(sequence: number, users: number): string {
  const user = userOf(sequence % users);
  const origin = { operator: {}, cause: {} };
  const offline = { ...user, state: 0 as const, streams: [{ ...user.streams![0]!, state: 0 as const }] };
  const kinds: Pick<EduChannelMessage, 'cmd' | 'data'>[] = [
    { cmd: 40, data: { ...streamOf(100_000 + (sequence % users), sequence), fromUser: user, ...origin } },
    { cmd: 20, data: { onlineUsers: [user], offlineUsers: [], ...origin } },
    { cmd: 20, data: { onlineUsers: [], offlineUsers: [offline], ...origin } },
    { cmd: 20, data: { onlineUsers: [user], offlineUsers: [], ...origin } },
  ];
  // One kind holds for a whole round of the users. With 10 users, 2 to 9 are streams, 10 to 19
  // entries, 20 to 29 exits and 30 to 39 entries again, so whoever went is back before the next
  // round of streams.
  return JSON.stringify({ sequence, version: 1, ...kinds[Math.floor(sequence / users) % kinds.length] });
}

async function roomWith(users: number): Promise<EduDataController> {
  const list = Array.from({ length: users }, (_, number) => userOf(number));
  const data = new EduDataController({
    rawRoomUuid: ROOM,
    emit: () => {},
    apiService: {
      syncSnapShot: () => Promise.resolve({ seq: 1, users: list }),
      syncSequence: () => Promise.resolve({ list: [] }),
    },
  });
  const user = { uuid: 'tom1', name: 'tom', role: 'host', streamUuid: '1', streams: [], properties: {} };
  data.setLocalData({ user } as unknown as EduEntryResult);
  await data.syncFullSequence();
  // What the first sync leaves to a batch is done here, before the clock starts.
  data.BatchUpdateData();
  return data;
}

/** From the texts as they arrive to the model, in ms. */
async function timeToApply(users: number): Promise<number> {
  const data = await roomWith(users);
  // Written out before the clock starts, so that making the texts isn't counted.
  const texts = Array.from({ length: MESSAGES }, (_, i) => messageOf(i + 2, users));
  const hear = channelIntake(ROOM, data);
  const started = performance.now();
  for (const text of texts)
    hear({
      channelName: ROOM,
      memberId: 'server',
      messagePros: {} as never,
      message: { messageType: 'TEXT', text },
    });
  data.BatchUpdateData();
  const took = performance.now() - started;
  data.close();
  // A run that skipped messages would look fast, so a wrong end number gives no figure at all.
  if (data.curSeqId !== MESSAGES + 1) throw new Error('not everything was applied');
  return took;
}

/**
 * Each run takes a new controller, since the message numbers start again at 2.
 */
async function best(users: number): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) times.push(await timeToApply(users));
  return Math.min(...times);
}

/**
 * 50 ms for 10,000 messages are 5.0 µs each.
 */
const perMessage = (ms: number): string => `${((ms * 1000) / MESSAGES).toFixed(1)} µs`;

export default async function measure(): Promise<Row[]> {
  // The level holds for the runs that follow it, so the silent ones are awaited before it changes
  // for the logged ones.
  EduLogger.setLogLevel('None');
  const [few, many] = [await best(10), await best(500)];
  // With log lines, but not the time that a terminal takes to print them.
  EduLogger.setLogLevel('Debug');
  const logged = await best(500);
  return [
    { name: '10,000 room messages applied, 500 users', value: `${many.toFixed(0)} ms` },
    { name: 'the same with log lines written', value: `${logged.toFixed(0)} ms` },
    { name: 'one message with 10 users in the room', value: perMessage(few) },
    { name: 'one message with 500 users in the room', value: perMessage(many) },
  ];
}
