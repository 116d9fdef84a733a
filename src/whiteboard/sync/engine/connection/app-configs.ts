import type { BoardRegions } from '../../../../wire/board';
import { copy, freeze } from '../plain';
import { PilvoFetcher, type Convert } from './fetcher';

/** For each host. */
const ANSWER_MS = 10_000;

interface Entry {
  appIdentifier: string;
  configs: Promise<BoardRegions>;
}

/** One application to a page, so one entry is enough. */
let latest: Entry | null = null;

function start(appIdentifier: string, fetcher: PilvoFetcher): Entry {
  const path = `/v5/configs/regions?app=${encodeURIComponent(appIdentifier)}`;
  const fetched = fetcher.get<BoardRegions>(path, { what: "the whiteboard's regions", answerMs: ANSWER_MS });
  const entry: Entry = { appIdentifier, configs: fetched.then(freeze) };
  entry.configs.catch(() => {
    // Whoever asked meanwhile shares the failure; the next one tries again.
    setTimeout(() => {
      if (latest === entry) latest = null;
    }, 0);
  });
  return entry;
}

/** Where the whiteboard service stands, by region. Callers for one application share one request. */
export async function getPilvoAppConfigs(
  appIdentifier: string,
  hosts: readonly string[],
  convert?: Convert,
): Promise<BoardRegions> {
  if (latest?.appIdentifier !== appIdentifier)
    latest = start(appIdentifier, new PilvoFetcher(hosts, convert));
  return copy(await latest.configs);
}
