import { afterAll, beforeAll, expect, test } from 'vitest';
import { Role } from '../../src/wire/rest';
import { encodePacket } from '../../src/wire/rtm';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
beforeAll(async () => void (services = await startServices({ GRACE_SECONDS: '0', RECORDING: 'mark' })));
afterAll(() => services.close());

interface Class {
  tom: Person;
  amy: Person;
}
interface Case {
  name: string;
  before?: (people: Class) => Promise<unknown>;
  act: (people: Class) => Promise<unknown>;
  /** Exactly these messages, in this order. */
  messages: object[];
}

const raise = ({ amy }: Class) => amy.edu('POST', 'processes/handsUp/progress', { toUserUuid: 'tom1' });
const accept = ({ tom }: Class) => tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: 'amy2' });
/** Amy loads her page anew, and another client of hers comes in before the first one counts as gone. */
async function reload({ tom }: Class): Promise<void> {
  const { settings } = services.host;
  settings.graceSeconds = 1;
  await new Person(services, 'amy', tom.room).join();
  settings.graceSeconds = 0;
}
const hands = (progress: string[], accepted: string[], cause: object) => {
  const records = (uuids: string[]) => uuids.map((userUuid) => ({ userUuid }));
  const handsUp = { progress: records(progress), accepted: records(accepted) };
  return { cmd: 4, data: { changeProperties: { processes: { handsUp } }, cause } };
};
const process = (actionType: number) => ({ cmd: 501, data: { processUuid: 'handsUp', actionType } });
const amyLeft = (type: number) => ({
  cmd: 20,
  data: { onlineUsers: [], offlineUsers: [{ userUuid: 'amy2', state: 0, type, streams: [{ state: 0 }] }] },
});

const cases: Case[] = [
  {
    name: 'a page that was loaded anew is a fresh presence',
    before: accept,
    act: reload,
    messages: [
      amyLeft(1),
      hands([], [], {}),
      { cmd: 4, data: { changeProperties: { students: { amy2: { reward: 0 } } } } },
      { cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2', state: 1, streams: [] }], offlineUsers: [] } },
    ],
  },
  {
    name: 'an entry that comes when its page has long been in changes nothing',
    before: accept,
    act: ({ amy }) => amy.enter(),
    messages: [],
  },
  {
    name: 'who was muted and loaded the page anew, even twice, is muted when he is on the podium again',
    before: async (people) => {
      const { tom, amy } = people;
      await accept(people);
      await tom.stream('PUT', amy, amy.streamUuid, { audioState: 0 });
      await reload(people);
      await reload(people);
    },
    act: accept,
    messages: [{ cmd: 4 }, { cmd: 40, data: { videoState: 1, audioState: 0, action: 1 } }],
  },
  {
    name: 'a stream keeps what a change leaves out, and ends once',
    act: async ({ tom }) => {
      const { data } = await tom.stream('PUT', tom, '0', { streamName: 'slides', videoSourceType: 2 });
      const screen = data.streamUuid as string;
      await tom.stream('PUT', tom, screen, { audioState: false });
      await tom.stream('DELETE', tom, screen);
      await tom.stream('DELETE', tom, screen);
    },
    messages: [
      { cmd: 40, data: { videoSourceType: 2, audioState: 1, action: 1 } },
      { cmd: 40, data: { streamName: 'slides', videoSourceType: 2, audioState: 0, state: 1, action: 2 } },
      { cmd: 40, data: { streamName: 'slides', state: 0, fromUser: { userUuid: 'tom1', role: 'host' } } },
    ],
  },
  {
    name: 'the class begins, the chat is muted, the recording runs',
    act: async ({ tom }) => {
      await tom.edu('PUT', 'states/1');
      await tom.edu('PUT', 'mute', { muteChat: 1 });
      await tom.edu('PUT', 'records/states/1', { mode: 'web' });
    },
    messages: [
      { cmd: 1, data: { state: 1, startTime: expect.any(Number), operator: { role: 'host' }, cause: {} } },
      { cmd: 2, data: { muteChat: { audience: 1, broadcaster: 1, host: 0 } } },
      { cmd: 4, data: { changeProperties: { record: { state: 1 } } } },
    ],
  },
  {
    name: 'chat, and stars that never fall below none',
    act: async ({ tom, amy }) => {
      await amy.edu('POST', 'from/amy2/chat', { message: 'hi', type: 1 });
      for (const changeReward of [2, -5])
        await tom.edu('POST', 'rewards', { rewardDetails: [{ userUuid: 'amy2', changeReward }] });
    },
    messages: [
      { cmd: 3, data: { message: 'hi', type: 1, fromUser: { userUuid: 'amy2', role: 'audience' } } },
      { cmd: 4, data: { changeProperties: { students: { amy2: { reward: 2 } }, reward: { room: 2 } } } },
      { cmd: 4, data: { changeProperties: { students: { amy2: { reward: 0 } }, reward: { room: 0 } } } },
    ],
  },
  {
    name: 'a hand goes up, is refused, goes up again and is lowered',
    act: async (people) => {
      await raise(people);
      await people.tom.edu('DELETE', 'processes/handsUp/progress', { toUserUuid: 'amy2' });
      await raise(people);
      await people.amy.edu('DELETE', 'processes/handsUp/progress');
    },
    messages: [
      hands(['amy2'], [], process(1)),
      hands([], [], { cmd: 501, data: { actionType: 3, removeProgress: [{ userUuid: 'amy2' }] } }),
      hands(['amy2'], [], process(1)),
      hands([], [], process(4)),
    ],
  },
  {
    name: 'on the podium and off again, by itself and by the teacher',
    before: raise,
    act: async (people) => {
      const { tom, amy } = people;
      await accept(people);
      await amy.edu('DELETE', 'processes/handsUp/acceptance');
      await accept(people);
      await tom.edu('DELETE', 'processes/handsUp/acceptance', { toUserUuid: 'amy2' });
    },
    messages: [2, 6, 2, 5].flatMap((step) => [
      hands([], step === 2 ? ['amy2'] : [], process(step)),
      { cmd: 40, data: { state: step === 2 ? 1 : 0, cause: process(step) } },
    ]),
  },
  {
    name: 'everybody off the podium at once',
    before: async (people) => {
      const ben = await new Person(services, 'ben', people.tom.room).join();
      await accept(people);
      await people.tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: ben.uuid });
    },
    act: ({ tom }) => tom.edu('DELETE', 'processes/handsUp/acceptance/all'),
    messages: [
      hands([], [], process(5)),
      { cmd: 41, data: { streams: [{ state: 0 }, { state: 0 }], cause: process(5) } },
    ],
  },
  {
    name: 'somebody is removed',
    before: accept,
    act: ({ tom }) => tom.edu('POST', 'users/amy2/exit', { dirty: { state: 0, duration: 0 } }),
    messages: [amyLeft(2), hands([], [], {})],
  },
  {
    name: 'somebody leaves',
    before: accept,
    act: async ({ amy, tom }) => {
      amy.socket!.send(encodePacket('UserQuit', {}));
      await tom.until(() => tom.heard.at(-1)?.cmd === 4);
    },
    messages: [amyLeft(1), hands([], [], {})],
  },
  {
    name: 'somebody whose line was cut for too long gets everything back',
    before: accept,
    act: async ({ amy, tom }) => {
      amy.socket!.terminate();
      await tom.until(() => tom.heard.at(-1)?.cmd === 4);
      await amy.connect();
    },
    messages: [
      amyLeft(1),
      hands([], [], {}),
      { cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2', state: 1, streams: [{ state: 1 }] }] } },
      hands([], ['amy2'], {}),
    ],
  },
  {
    name: 'a hand that was up when the line broke is up again',
    before: raise,
    act: async ({ amy, tom }) => {
      amy.socket!.terminate();
      await tom.until(() => tom.heard.at(-1)?.cmd === 4);
      await amy.connect();
    },
    messages: [
      { cmd: 20, data: { offlineUsers: [{ userUuid: 'amy2' }] } },
      hands([], [], process(4)),
      { cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2', state: 1 }] } },
      hands(['amy2'], [], process(1)),
    ],
  },
  {
    name: 'somebody who was on the podium when his line broke comes back beside it, for it was cleared',
    before: async (people) => {
      await accept(people);
      people.amy.socket!.terminate();
      await people.tom.until(() => people.tom.heard.at(-1)?.cmd === 4);
    },
    act: async ({ amy, tom }) => {
      await tom.edu('DELETE', 'processes/handsUp/acceptance/all');
      await amy.connect();
    },
    messages: [{ cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2', streams: [] }] } }],
  },
  {
    name: 'an extension app shares its state',
    act: async ({ amy }) => {
      const path = 'extApps/io_002eapp/properties';
      await amy.edu('PUT', path, { properties: { a: 1, b: 2 }, cause: { start: 1 } });
      await amy.edu('DELETE', path, { properties: ['a'], cause: {} });
    },
    messages: [
      {
        cmd: 4,
        data: {
          changeProperties: { extApps: { io_002eapp: { a: 1, b: 2 } } },
          cause: { cmd: 7, data: { extAppCause: { start: 1 } } },
        },
      },
      { cmd: 4, data: { changeProperties: { extApps: { io_002eapp: { b: 2 } } } } },
    ],
  },
  {
    name: 'who speaks in private and loads the page anew has another stream, which the others must know',
    before: ({ tom }) => tom.edu('PUT', 'users/amy2/privateSpeech'),
    act: reload,
    messages: [
      { cmd: 20, data: { offlineUsers: [{ userUuid: 'amy2' }] } },
      {
        cmd: 4,
        data: { changeProperties: { streamGroups: { 'tom1|amy2': { users: [{}, {}] } } }, cause: {} },
      },
      { cmd: 4, data: { changeProperties: { students: {} } } },
      { cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2' }] } },
    ],
  },
  {
    name: 'two speak in private',
    act: async ({ tom }) => {
      await tom.edu('PUT', 'users/amy2/privateSpeech');
      await tom.edu('DELETE', 'users/amy2/privateSpeech');
    },
    messages: [
      { cmd: 4, data: { cause: { cmd: 600 } } },
      {
        cmd: 4,
        data: { changeProperties: { streamGroups: { 'tom1|amy2': 'deleted' } }, cause: { cmd: 601 } },
      },
    ],
  },
];

async function openClass(room: string): Promise<Class> {
  const tom = await new Person(services, 'tom', room, Role.teacher).join();
  return { tom, amy: await new Person(services, 'amy', room).join() };
}

test.each(cases.map((one) => [one.name, one] as const))('%s', async (name, { before, act, messages }) => {
  const people = await openClass(name);
  const { tom } = people;
  await before?.(people);
  const first = await sequenceOf(tom);
  await act(people);
  const last = await sequenceOf(tom);

  await tom.hear(last);
  const heard = tom.heard.filter(({ sequence }) => sequence > first);
  expect(heard).toMatchObject(messages);
  expect(heard.map(({ sequence }) => sequence)).toEqual(messages.map((_, i) => first + 1 + i));
});

async function sequenceOf(person: Person): Promise<number> {
  return (await person.call<{ sequence: number }>('GET', person.scenePath('snapshot'))).data.sequence;
}

test('a camera report names no streams: its own client would open the camera again', async () => {
  const people = await openClass('camera');
  await accept(people);
  await people.amy.edu('PUT', 'users/amy2/device', { camera: 2 });
  const { cmd, data } = await people.tom.hear(await sequenceOf(people.tom));
  expect(cmd).toBe(20);
  const [user] = data.onlineUsers as object[];
  expect(user).toMatchObject({ userUuid: 'amy2', state: 1, userProperties: { camera: 2 } });
  expect(user).not.toHaveProperty('streams');
});
