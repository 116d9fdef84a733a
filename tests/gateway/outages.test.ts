/*
 * Runs the services as a process of their own, which can be stalled, killed and started again
 * while two browsers stay open. Each time the count of decoded frames has to rise again: after a
 * stall by itself, after a crash once both have taken their seats anew.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { publish, subscribe, takeSeat, ticketFor } from '../support/gateway';
import { spawnServices, type ServicesProcess } from '../support/services';
import { usePeople } from '../support/use';

/** Long enough for browsers to notice, short enough that they keep their connections. */
const STALL_MS = 3000;

let services: ServicesProcess;
beforeAll(async () => {
  services = await spawnServices();
});
afterAll(() => services.close());
const people = usePeople();

it('shows the picture again after a stalled line, and after a crash to who comes back with his old ticket', async () => {
  // Fetched once and used by both calls of `meet`, so the services must accept after the crash a
  // ticket given out before it.
  const tickets = [await ticketFor(services, 'crash', 1), await ticketFor(services, 'crash', 2)] as const;
  // Any document of this origin will do.
  const page = `${services.origin}/settings.js`;
  const [anna, ben] = [await people.open(page), await people.open(page)];
  const meet = async () => {
    await takeSeat(anna, 'crash', tickets[0]);
    await takeSeat(ben, 'crash', tickets[1]);
    await publish(anna);
    await subscribe(ben, 1);
  };
  const newest = async () => (await ben.framesDecoded()).at(-1) ?? 0;
  await meet();
  await expect.poll(newest).toBeGreaterThan(10);

  services.stall();
  await new Promise((resolve) => setTimeout(resolve, STALL_MS));
  // Read while the line still stands, so that only frames decoded after `resume` count.
  const before = await newest();
  services.resume();
  await expect.poll(newest, { timeout: 10_000 }).toBeGreaterThan(before + 10);

  await services.kill();
  await services.restart();
  await meet();
  await expect.poll(newest, { timeout: 10_000 }).toBeGreaterThan(10);
});
