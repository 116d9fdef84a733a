import { afterAll, beforeAll, expect, test } from 'vitest';
import { Role } from '../../src/wire/rest';
import { AttributeOp } from '../../src/wire/rtm';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';
import { Costs } from './costs';

const FLOOD_MS = 1500;

let services: Running;
beforeAll(async () => void (services = await startServices()));
afterAll(() => services.close());

const large = (length: number) => 'x'.repeat(length);

/** What one student does as often as she can. None of these is large by itself. */
const floods: Record<string, (eve: Person, tom: Person, n: number) => Promise<unknown>> = {
  'changes an extension app that shares a lot': (eve, _tom, n) =>
    eve.edu('PUT', 'extApps/a/properties', { properties: n ? { n } : { ballast: large(900_000) } }),
  'changes many streams for a long reason': (eve) => {
    const streams = Array.from({ length: 100 }, () => ({ streamUuid: eve.streamUuid, audioState: 1 }));
    return eve.call('PUT', eve.scenePath('streams'), { streams, cause: { a: large(19_000) } });
  },
  'chats without pause': (eve) => eve.edu('POST', `from/${eve.uuid}/chat`, { message: large(20_000) }),
  "deletes nothing of the channel's attributes, and tells everybody": async (eve, _tom, n) => {
    const request = { channel: true, id: eve.room, notify: true, seq: BigInt(n + 1) };
    const attributes = ['a', 'b', 'c', 'd'].map((key) => ({ key, value: large(8000) }));
    const change = n ? { op: AttributeOp.DELETE } : { op: AttributeOp.SET, attributes };
    await eve.ask('AttributeReq', { ...request, ...change } as never, 'AttributeRet');
  },
  'writes to the teacher without pause': (eve, tom, n) => {
    const message = { dst: tom.uuid, toPeer: true, payload: Buffer.from(large(30_000)), sequence: BigInt(n) };
    return eve.ask('Message', message, 'Ack');
  },
};

test.each(Object.entries(floods))('no line of a class is filled by a student who %s', async (name, flood) => {
  const room = name.replace(/\W/g, '-');
  const person = (who: string, role?: Role) => new Person(services, `${who}-in-${room}`, room, role).join();
  const [tom, eve] = [await person('tom', Role.teacher), await person('eve')];
  await tom.edu('POST', 'processes/handsUp/acceptance', { toUserUuid: eve.uuid });
  let received = 0;
  tom.socket!.on('message', (data: Buffer) => (received += data.length));
  eve.patienceMs = 30_000;
  const end = Date.now() + FLOOD_MS;
  for (let n = 0; Date.now() < end; n++) await flood(eve, tom, n);
  // The last one may go beyond.
  expect(received).toBeGreaterThan(100_000);
  expect(received).toBeLessThan(2_500_000);
  expect((await tom.edu('POST', `from/${tom.uuid}/chat`, { message: 'hush' })).code).toBe(0);
});

test('a short request with a short answer pays for the long time that it takes', () => {
  const costs = new Costs();
  const eve = costs.payerNamed('eve');
  eve.pay(195_000_000);
  costs.serve(eve, () => {
    const [begin, { user }] = [performance.now(), process.cpuUsage()];
    while (performance.now() - begin < 200 || process.cpuUsage().user - user < 200_000);
  });
  expect(eve.debt).toBeGreaterThan(0);
});
