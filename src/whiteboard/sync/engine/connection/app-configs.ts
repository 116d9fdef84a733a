import type { BoardRegions } from '../../../../wire/board';
import { copy, freeze } from '../plain';

/** A host that doesn't answer in this time is left for the next one. */
const ANSWER_MS = 10_000;

interface Entry {
  appIdentifier: string;
  configs: Promise<BoardRegions>;
}

/** One application to a page, so one entry is enough. */
let latest: Entry | null = null;

type Convert = (url: string) => string;

async function fetchFrom(host: string, appIdentifier: string, convert: Convert): Promise<BoardRegions> {
  const address = convert(`${host}/v5/configs/regions?app=${encodeURIComponent(appIdentifier)}`);
  const reply = await fetch(address, { signal: AbortSignal.timeout(ANSWER_MS) });
  if (!reply.ok) throw new Error(`no whiteboard regions: status ${reply.status}`);
  return (await reply.json()) as BoardRegions;
}

async function fetchFromAny(
  hosts: readonly string[],
  appIdentifier: string,
  convert: Convert,
): Promise<BoardRegions> {
  let failure: unknown = new Error('no whiteboard host');
  for (const host of hosts)
    try {
      return freeze(await fetchFrom(host, appIdentifier, convert));
    } catch (error) {
      failure = error;
    }
  throw failure;
}

function start(appIdentifier: string, hosts: readonly string[], convert: Convert): Entry {
  const entry: Entry = { appIdentifier, configs: fetchFromAny(hosts, appIdentifier, convert) };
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
  convert: Convert = (url) => url,
): Promise<BoardRegions> {
  if (latest?.appIdentifier !== appIdentifier) latest = start(appIdentifier, hosts, convert);
  return copy(await latest.configs);
}
