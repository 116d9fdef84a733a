/*
 * Takes in one log file per permission, in two steps. A signed request to the policy route opens a
 * permission and answers with an address and a token; once the file is in the storage, `take`
 * trades the token for a place on the shelf and an id. `take` serves both as the storage's
 * callback answer and as the handler of the callback route. Both steps share the map `open`, which
 * holds a label from permission to shelf.
 */
import { digest } from '../../../src/wire/digest';
import { StorageVendor } from '../../../src/wire/resources';
import { ReplyCode, type LogPolicy } from '../../../src/wire/rest';
import type { Host } from '../../host';
import { Refusal, type Call } from '../../http';
import type { Service } from '../../service';
import { optionalName, record } from '../../rest/fields';
import type { Storage } from '../storage';
import { LogShelf, type LogLabel } from './shelf';

const CALLBACK = '/monitor/v1/log/oss/callback';

const MAX_LOG_BYTES = 50_000_000;

/** Anybody may send a log, so few permissions are open at once; the oldest gives way. */
const MAX_OPEN = 20;

/** How far a sender's clock may be off. After that a request that somebody has overheard is worthless. */
const SIGN_HOLDS_MS = 3_600_000;

const TYPES = new Map([
  ['log', 'text/plain'],
  ['zip', 'application/zip'],
]);

function checkSign({ settings, now }: Host, { headers, raw }: Call): void {
  const timestamp = String(headers.timestamp);
  // A missing header ends up as NaN, and a comparison with NaN is false, so it counts as stale.
  const isFresh = Math.abs(now() - Number(timestamp)) <= SIGN_HOLDS_MS;
  // The digest covers the body as it came. JSON that was parsed and written again could differ in
  // spacing and no longer match.
  if (!isFresh || headers.sign !== digest(settings.logSalt + raw.toString() + timestamp))
    throw new Refusal(ReplyCode.badToken, 'The sign is wrong or too old');
}

function labelOf({ settings }: Host, { body }: Call): LogLabel {
  if (body.appId !== settings.appId) throw new Refusal(ReplyCode.notAllowed, 'No such application');
  const ext = optionalName(body, 'fileExt') ?? '';
  if (!TYPES.has(ext)) throw new Refusal(ReplyCode.malformed, '"fileExt" is "log" or "zip"');
  const { roomId } = record(body, 'tag');
  return { ext, room: typeof roomId === 'string' ? roomId : '' };
}

/** Takes the logs of clients: a permission for the storage, and from there onto the shelf. */
export function createLogs(host: Host, storage: Storage): Service {
  const shelf = new LogShelf(host);
  /** By the storage's key, oldest first. */
  const open = new Map<string, LogLabel>();

  const withdraw = (key: string): Promise<void> => {
    open.delete(key);
    // `take` reaches the deletion above without an await after its lookup, so a second call with
    // the same token finds no label while the storage is still removing.
    return storage.remove(key);
  };

  /** Answers with the log's id. */
  async function take({ token }: Record<string, unknown>): Promise<string> {
    const key = storage.keyOf(token) ?? '';
    const label = open.get(key);
    if (!label) throw new Refusal(ReplyCode.badToken, 'The token is wrong or has expired');
    if (!storage.typeOf(key)) throw new Refusal(ReplyCode.notFound, 'The log has not arrived');
    // The shelf renames the file out of the storage, so this has to come before `withdraw`.
    const id = shelf.add(storage.fileOf(key), label);
    await withdraw(key);
    return id;
  }

  async function permit(call: Call): Promise<LogPolicy> {
    checkSign(host, call);
    const label = labelOf(host, call);
    const { key, token, preSignedUrl, oss } = storage.permit({
      maxBytes: MAX_LOG_BYTES,
      contentType: TYPES.get(label.ext)!,
      callback: { url: storage.origin + CALLBACK, answer: take },
    });
    open.set(key, label);
    // Up to 20 keys the slice is empty. With 21 it holds the first, which is the oldest, since a
    // Map keeps the order of insertion.
    await Promise.all([...open.keys()].slice(0, -MAX_OPEN).map(withdraw));
    const callback = { callbackBody: JSON.stringify({ token }), callbackContentType: 'application/json' };
    return { vendor: StorageVendor.oss, preSignedUrl, ...oss, ...callback };
  }

  return {
    routes(router) {
      router.on('POST', '/monitor/v1/log/oss/policy', permit);
      router.on('POST', CALLBACK, ({ body }) => take(body));
    },
    async close() {
      // Labels live in memory alone, so no token could be matched after a restart.
      await Promise.all([...open.keys()].map(withdraw));
    },
  };
}
