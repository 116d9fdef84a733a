import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { enter } from '../class/entering';
import { launchBrowser } from '../support/browser';
import { startServices, type Services } from '../support/services';
import { hasTurnServer, startTurnServer } from '../support/turn';
import { usePeople } from '../support/use';
import { seesAndHears, waysOf } from '../webrtc/use';

const ACCOUNT = { TURN_USER: 'school', TURN_PASSWORD: 'treasure' };
/** Ms. */
const PATIENCE = 30_000;

describe.skipIf(!hasTurnServer)('a network without UDP (skipped where coturn is not installed)', () => {
  const people = usePeople();
  let turn: Awaited<ReturnType<typeof startTurnServer>>;
  let services: Services;
  let school: Browser;
  beforeAll(async () => {
    turn = await startTurnServer([Object.values(ACCOUNT).join(':')]);
    services = await startServices({ env: { ...ACCOUNT, TURN_PORT: `${turn.port}` } });
    school = await launchBrowser(['--webrtc-ip-handling-policy=disable_non_proxied_udp']);
  });
  afterAll(() => Promise.all([turn.close(), services.close(), school.close()]));

  it('lets a student take part through the relay, and his teacher at home go without', async () => {
    const lesson = { room: 'music', kind: 'One to One Classroom' } as const;
    const tom = await people.open(services.origin);
    await enter(tom.page, { ...lesson, name: 'tom', role: 'Teacher' });
    const amy = await people.open(services.origin, { browser: school });
    await enter(amy.page, { ...lesson, name: 'amy', role: 'Student' });
    await Promise.all([seesAndHears(tom, PATIENCE), seesAndHears(amy, PATIENCE)]);
    expect(new Set(await waysOf(amy))).toEqual(new Set(['relay']));
    expect(await waysOf(tom)).not.toContain('relay');
  });
});
