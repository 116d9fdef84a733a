/*
 * Fetches a file as text or JSON and rejects on a status outside 200 to 299, which `fetch` alone
 * would let pass.
 */
import type { LogWriter } from '../../primitives';

async function get(url: string, logger?: LogWriter): Promise<Response> {
  const response = await fetch(url);
  if (response.ok) return response;
  logger?.debug(`fetch ${url} failed with status ${response.status}`);
  throw new Error(`fetch ${url} failed with status ${response.status}`);
}

export const fetchText = async (url: string, logger?: LogWriter): Promise<string> =>
  (await get(url, logger)).text();

export const fetchJSON = async <T>(url: string, logger?: LogWriter): Promise<T> =>
  (await get(url, logger)).json() as Promise<T>;

export const withScheme = (url: string, scheme: string | undefined): string =>
  scheme ? url.replace(/^[a-z]{2,}(?=:)/i, () => scheme) : url;
