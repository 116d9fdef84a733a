import type { LoggerFace } from '../../contract/screen';

async function get(url: string, logger?: LoggerFace): Promise<Response> {
  const response = await fetch(url);
  if (response.ok) return response;
  logger?.debug(`fetch ${url} failed with status ${response.status}`);
  throw new Error(`fetch ${url} failed with status ${response.status}`);
}

export const fetchText = async (url: string, logger?: LoggerFace): Promise<string> =>
  (await get(url, logger)).text();

export const fetchJSON = async <T>(url: string, logger?: LoggerFace): Promise<T> =>
  (await get(url, logger)).json() as Promise<T>;

export const withScheme = (url: string, scheme: string | undefined): string =>
  scheme ? url.replace(/^[a-z]{2,}(?=:)/i, () => scheme) : url;
