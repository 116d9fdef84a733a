/*
 * Checks that a student gets a teacher's moving picture although the teacher's page stalls on
 * entering, and gets it again after a reported loss. The offers recorded by the gateway show
 * whether a new connection was tried, and counted video frames show whether it carries a picture.
 */
import { expect, it } from 'vitest';
import { starve } from '../support/stall';
import { usePeople, useServices } from '../support/use';
import { enter } from './entering';
import { seesMoving } from './pictures';

const services = useServices();
const people = usePeople();

/** Ms. */
const STALL = 10_000;
const PATIENCE = { timeout: 90_000 };

interface Request {
  _type: string;
  _message: { state?: string; p2p_id?: number };
}

/** The page's name for each connection that was offered to the gateway. */
async function offers(): Promise<unknown[]> {
  const requests = (await services().received<Request>('rtc')).map(({ record }) => record);
  return requests.flatMap(({ _type, _message }) =>
    _type === 'PUBLISH' && _message.state === 'offer' ? _message.p2p_id : [],
  );
}

it(
  'brings the picture of a teacher whose slow page stands still while she enters, and after a loss again',
  async () => {
    const { origin } = services();
    const [tina, amy] = await Promise.all([people.open(origin), people.open(origin)]);
    tina.page.setDefaultTimeout(PATIENCE.timeout);
    await enter(amy.page, { name: 'amy', room: 'slow', role: 'Student' });
    // Set up before she enters, so that it is in place when her page publishes.
    await starve(tina, 'PUBLISH', STALL);
    await enter(tina.page, { name: 'tina', room: 'slow', role: 'Teacher' });
    await seesMoving(amy, 'tina', PATIENCE.timeout);

    // A connection that began with a stall comes back like any other.
    const before = await offers();
    // The newest offer is the connection in use, so its id is the one reported lost.
    const message = { _type: 'ON_P2P_LOST', _message: { p2pid: before.at(-1) } };
    await services().push('rtc', { room: 'slow4', message });
    // One more offer proves a new connection, so the frames counted next can't be credited to the
    // old one.
    await expect
      .poll(async () => (await offers()).length, { timeout: 30_000 })
      .toBeGreaterThan(before.length);
    await seesMoving(amy, 'tina', PATIENCE.timeout);
  },
  3 * PATIENCE.timeout,
);
