import { afterAll, beforeAll, expect, test } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { EduChannelMessage } from '../../src/wire/room';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';
import { createClassroom } from './index';

let services: Running;
beforeAll(async () => void (services = await startServices({ GRACE_SECONDS: '0' })));
afterAll(() => services.close());

test('two people in a small class see exactly the messages of what they do', async () => {
  const tom = new Person(services, 'tom', 'math4', Role.teacher);
  const amy = new Person(services, 'amy');
  // Before its time the class doesn't begin by itself.
  await tom.checkIn({ startTime: Date.now() + 3_600_000 });
  await tom.join();
  await tom.stream('PUT', tom, tom.streamUuid, { streamName: 'main' });
  await amy.join();
  await amy.edu('POST', 'processes/handsUp/progress', { toUserUuid: tom.uuid });
  await tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: amy.uuid });
  await tom.stream('PUT', amy, amy.streamUuid, { audioState: 0, generateToken: false });
  await amy.hear(8);
  amy.socket!.terminate();
  await tom.hear(10);

  const { data } = await tom.call<{ list: EduChannelMessage[] }>('GET', tom.scenePath('sequences?nextId=1'));
  expect(data.list).toMatchObject([
    { cmd: 20, data: { onlineUsers: [{ userUuid: 'tom1', role: 'host' }], offlineUsers: [] } },
    { cmd: 40, data: { streamUuid: tom.streamUuid, streamName: 'main', state: 1 } },
    { cmd: 4, data: { changeProperties: { students: { amy2: { name: 'amy', reward: 0 } } } } },
    { cmd: 20, data: { onlineUsers: [{ userUuid: 'amy2', role: 'audience' }], offlineUsers: [] } },
    { cmd: 4, data: { cause: { cmd: 501, data: { actionType: 1 } } } },
    { cmd: 4, data: { cause: { cmd: 501, data: { actionType: 2 } } } },
    {
      cmd: 40,
      data: { streamUuid: amy.streamUuid, videoState: 1, audioState: 1, operator: { role: 'host' } },
    },
    { cmd: 40, data: { videoState: 1, audioState: 0, operator: { role: 'host' }, cause: {} } },
    { cmd: 20, data: { offlineUsers: [{ userUuid: 'amy2', type: 1, streams: [{ state: 0 }] }] } },
    { cmd: 4, data: { changeProperties: { processes: { handsUp: { accepted: [] } } } } },
  ]);
  expect(data.list.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  // Each hears what comes after its own entry, as it was numbered.
  expect(tom.heard).toEqual(data.list.slice(1));
  expect(amy.heard).toEqual(data.list.slice(4, 8));
});

test('who has filled the classes that he opened opens no more, and everybody else does', () => {
  const nothing = () => {};
  const { classrooms } = createClassroom(
    services.host,
    { remove: nothing, attend: nothing, review: nothing, release: nothing, end: nothing },
    { idOf: String, remove: nothing, forget: nothing },
  );
  for (let n = 0; n < 32; n++) classrooms.open(`class ${n}`, 'eve').log.length = 9_500_000;
  expect(() => classrooms.open('one more', 'eve')).toThrow('too many classes');
  expect(classrooms.open('class 0', 'eve')).toBe(classrooms.find('class 0'));
  expect(classrooms.open('one more', 'amy').uuid).toBe('one more');
});

test('a teacher who asks twice for a screen, for want of an answer, shares one', async () => {
  const eva = await new Person(services, 'eva', 'screens4', Role.teacher).join();
  const share = async () => {
    const { data } = await eva.stream('PUT', eva, '0', { videoSourceType: 2 });
    return (data as { streamUuid: string }).streamUuid;
  };
  const uuid = await share();
  expect([await share(), uuid === eva.streamUuid]).toEqual([uuid, false]);
});
