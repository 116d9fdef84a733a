/*
 * Runs region lookup and host fallback against a stubbed `fetch`, so no network is needed. Each
 * test queues statuses with `answerWith`, lets the factory or `getPilvoAppConfigs` make its
 * requests, and compares the outcome with the addresses asked. The fetched regions are kept at
 * module level between tests, so each case needs an application identifier of its own.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { FetcherError, FetcherFactory, getPilvoAppConfigs } from '../index';

afterEach(() => void vi.unstubAllGlobals());

const REGIONS = { default: 'eu', regions: { eu: { api: ['http://one', 'http://two'], ws: [] } } };
/** In place of a status. */
const UNREACHABLE = 0;

/** Gives the addresses that were asked. */
function answerWith(...statuses: number[]): string[] {
  // `push` gives the new length, so the first request takes `statuses[0]`, the second
  // `statuses[1]`, and so on.
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    const status = statuses[asked.push(url) - 1]!;
    if (status === UNREACHABLE) throw new TypeError('Failed to fetch');
    return Response.json(status === 200 ? REGIONS : { message: 'no' }, { status });
  });
  return asked;
}

it.each([
  [[UNREACHABLE, 200], 'answer'],
  [[404, 200], 'answer'],
  [[401, UNREACHABLE], 'refusal 401'],
  [[UNREACHABLE, 429], 'failure 429'],
  [[UNREACHABLE, 503], 'failure 503'],
])("makes of its region's hosts that give %j: %s", async (statuses, outcome) => {
  // The leading 200 answers the request for the regions; the statuses of the case then go to hosts
  // one and two.
  const asked = answerWith(200, ...statuses);
  const urlInterrupter = (url: string) => `${url}#near`;
  const factory = new FetcherFactory({
    appIdentifier: String(statuses),
    hosts: ['http://all'],
    urlInterrupter,
  });
  const fetcher = await factory.create('a region that it lacks');
  const result = await fetcher.get('/it', { what: 'it', answerMs: 60_000 }).then(
    () => 'answer',
    (error: unknown) =>
      error instanceof FetcherError && `${error.isRefusal ? 'refusal' : 'failure'} ${error.status}`,
  );
  expect([result, asked.slice(1)]).toEqual([outcome, ['http://one/it#near', 'http://two/it#near']]);
});

it('asks once for the regions of an application, and again after a failure', async () => {
  const asked = answerWith(503, 200);
  const ask = () => getPilvoAppConfigs('team/app', ['http://all']);
  await expect(Promise.all([ask(), ask()])).rejects.toThrow("the whiteboard's regions can't be read: no");
  // The failed entry is dropped in a later timer task, so an early call may still share the
  // failure and has to be repeated.
  const mine = await vi.waitFor(ask);
  mine.default = 'changed';
  expect(await ask()).toEqual(REGIONS);
  expect(asked).toEqual(Array(2).fill('http://all/v5/configs/regions?app=team%2Fapp'));
});
