import { afterAll, beforeAll, expect, test } from 'vitest';
import { ReplyCode, Role, RoomType } from '../../src/wire/rest';
import type { UsersData } from '../../src/wire/room';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

const PATIENCE = { timeout: 20_000 };

let services: Running;
beforeAll(async () => void (services = await startServices()));
afterAll(() => services.close());

const visitor = (name: string, role: Role = Role.student) =>
  Object.assign(new Person(services, name, 'hall', role, RoomType.bigClass), {
    patienceMs: PATIENCE.timeout,
  });
const students = (prefix: string, length: number) =>
  Array.from({ length }, (_, i) => visitor(`${prefix}${i}-`));

test('a crowded hall tells of entries together, of each once, and of students only their stars', async () => {
  const tom = await visitor('tom', Role.teacher).join();
  const early = await Promise.all(students('early', 50).map((student) => student.join()));
  const late = students('late', 30);
  const [refused] = await Promise.all([
    visitor('ann', Role.teacher).enter(),
    ...late.map((one) => one.join()),
  ]);
  expect(refused.code).toBe(ReplyCode.roomFull);

  const everybody = [...early, ...late].map(({ uuid }) => uuid).sort();
  const notices = () =>
    tom.packets.flatMap(({ name, body }) => (name === 'GroupEnterNotice' ? body.account : []));
  await expect.poll(() => notices().sort(), PATIENCE).toEqual(everybody);
  await expect
    .poll(() => tom.packets.findLast(({ name }) => name === 'GroupCountNotice')?.body, PATIENCE)
    .toMatchObject({ memberCount: 81 });
  expect(tom.heard.map(({ cmd }) => cmd)).not.toContain(4);
  const groups = tom.heard.flatMap(({ cmd, data }) =>
    cmd === 20 ? [(data as unknown as UsersData).onlineUsers] : [],
  );
  expect(groups.flatMap((group) => group.map(({ userUuid }) => userUuid)).sort()).toEqual(everybody);
  expect(groups.length).toBeLessThan(everybody.length);

  await tom.edu('POST', 'rewards', { rewardDetails: [{ userUuid: 'late0-2', changeReward: 1 }] });
  await tom.until(() => tom.heard.at(-1)?.cmd === 4);
  expect(tom.heard.at(-1)!.data.changeProperties).toHaveProperty('students', {
    'late0-2': { name: 'late0-', reward: 1 },
  });
});
