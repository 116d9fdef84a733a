import { afterAll, beforeAll, expect, test } from 'vitest';
import { Role } from '../../src/wire/rest';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

let services: Running;
let tom: Person;
beforeAll(async () => {
  services = await startServices();
  tom = await new Person(services, 'tom', 'math', Role.teacher).join();
});
afterAll(() => services.close());

async function control(path: string, body?: object): Promise<unknown> {
  const options = body && { method: 'POST', body: JSON.stringify(body) };
  const reply = await fetch(`${services.address}/test/${path}`, options);
  return ((await reply.json()) as { data: unknown }).data;
}

test('a staged answer takes the place of the real one, as often as asked', async () => {
  await control('answer', { match: 'PUT /cn/edu/', body: { code: 7, msg: 'staged' }, times: 2 });
  await control('answer', { match: 'rtm GroupEnter', body: { code: 5 } });
  const states = async () => (await tom.edu('PUT', 'states/1')).code;
  expect([await states(), await states(), await states()]).toEqual([7, 7, 0]);
  expect([await tom.enterChannel(), await tom.enterChannel()]).toEqual([5, 0]);
});

test('a dropped client is kept out as long as asked, then comes back as it was', async () => {
  await control('drop', { service: 'rtm', room: 'math', user: 'tom1', hold: 60_000 });
  await tom.until(() => tom.socket?.readyState === tom.socket?.CLOSED);
  await expect(tom.connect()).rejects.toThrow('closed');
  await control('clock', { offset: 61_000 });
  expect(await tom.connect()).toBe(0);
  await control('push', { service: 'rtm', room: 'math', message: { cmd: 99, data: { message: 'x' } } });
  await tom.until(() => tom.heard.at(-1)?.cmd === 99);
});

test('logs of any size are taken: what is not would be sent again for ever', async () => {
  const upload = { method: 'POST', body: 'x'.repeat(5_000_000) };
  expect(await (await fetch(`${services.address}/upload/v1`, upload)).text()).toBe('OK');
});

test('what arrived can be read, without secrets', async () => {
  await tom.edu('PUT', 'mute', { muteChat: 0, userToken: 'very-secret' });
  const records = JSON.stringify(await control('received?kind=rest&since=0'));
  expect(records).toContain('/mute');
  expect(records).not.toContain('very-secret');
  expect(JSON.stringify(await control('received?kind=rtm'))).toContain('GroupEnter');
});
