/*
 * Puts the storage behind HTTP routes and tidies it at intervals. A write shows its permission
 * either as `t` in the query of a PUT or through the signed headers of the OSS interface. Failures
 * on both paths are thrown up to the write route, which turns them into one kind of XML error.
 * Reads look up the object's type first, then stream its file. The timer starts with the service
 * and runs until `close`.
 */
import { isDiskFull } from '../../data-folder';
import type { Host } from '../../host';
import type { StreamRoute } from '../../http';
import type { Service } from '../../service';
import { sendFile, sendNotFound } from '../send-file';
import { StorageFailure } from './failure';
import { answerOss, sendXml, type OssCall } from './oss';
import { Storage } from './storage';

export { GRANT_SECONDS, type Storage } from './storage';

const TIDY_EVERY_MS = 10 * 60_000;

export interface StorageService extends Service {
  storage: Storage;
}

/**
 * A `StorageFailure` is an expected refusal and goes out as it is, unlogged. Other errors are
 * logged in full, while the sender gets a general message.
 */
function failureOf(error: unknown, host: Host): StorageFailure {
  if (error instanceof StorageFailure) return error;
  host.log("an upload can't be stored", error);
  return isDiskFull(error)
    ? new StorageFailure(507, 'InsufficientStorage', 'The disk of the service is full')
    : new StorageFailure(500, 'InternalError', 'The file could not be stored');
}

/** Object storage, for both vendors: one PUT to a signed address, or the OSS interface. */
export function createStorage(host: Host): StorageService {
  const storage = new Storage(host);
  const tidy = () => storage.tidy().catch((error: unknown) => host.log("uploads can't be tidied", error));
  // Without `unref`, this timer alone would keep the process running.
  const timer = setInterval(tidy, TIDY_EVERY_MS).unref();

  async function putPresigned({ key, query, request, response }: OssCall): Promise<void> {
    // Looked up before the body is read, so a refused token leaves no file behind.
    const grant = storage.grantFor(key, query.get('t'));
    await storage.store(grant, (await grant.receive(request)).file);
    response.end();
  }

  const write: StreamRoute = async ({ params, query }, request, response) => {
    const call = { key: params.key!, query, request, response };
    try {
      await (request.method === 'PUT' && query.has('t') ? putPresigned(call) : answerOss(storage, call));
    } catch (error) {
      // The sender hung up midway. Nobody is left to answer, and returning before `failureOf`
      // keeps it out of the log.
      if (request.destroyed && !request.complete) return;
      const { status, code, message } = failureOf(error, host);
      // A browser reads the answer only when it has sent everything.
      request.resume();
      sendXml(response, status, 'Error', { Code: code, Message: message });
    }
  };

  // The address is the permission: pictures and players send no token.
  const read: StreamRoute = async ({ params }, request, response) => {
    const type = storage.typeOf(params.key!);
    if (!type) return sendNotFound(response);
    const headers = { 'Content-Type': type, 'Cache-Control': 'private, max-age=86400' };
    await sendFile(request, response, storage.fileOf(params.key!), headers);
  };

  return {
    storage,
    routes(router) {
      for (const method of ['PUT', 'POST', 'DELETE']) router.stream(method, '/storage/:key', write);
      for (const method of ['GET', 'HEAD']) router.stream(method, '/storage/:key', read);
    },
    close: () => clearInterval(timer),
  };
}
