import type { IncomingHttpHeaders } from 'node:http';
import { isLoopback } from '../src/wire/scheme';
import type { Settings } from './settings';

const nameIn = (address: string): string | null => (URL.canParse(address) ? new URL(address).hostname : null);

/**
 * Whether a request names these services, and comes from a page of theirs if from any: every site in the same
 * browser can reach them, under this machine's names or under one of its own that leads here.
 */
export function isOwnPage({ publicHost }: Settings, { host = '', origin }: IncomingHttpHeaders): boolean {
  const isOwn = (name: string | null) =>
    name !== null && (isLoopback(name) || name === publicHost.toLowerCase());
  return isOwn(nameIn(`http://${host}`)) && (origin === undefined || isOwn(nameIn(origin)));
}
