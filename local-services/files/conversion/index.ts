import type { RequestListener } from 'node:http';
import path from 'node:path';
import type { ConversionStatus } from '../../../src/wire/conversion';
import type { Host } from '../../host';
import { Bare, type Call } from '../../http';
import type { Service } from '../../service';
import { createCdn } from '../cdn';
import { LIMITS, type ConversionRequest } from './job';
import { Shelf } from './shelf';
import { Tasks } from './tasks';

export type { ConversionRequest } from './job';

/** The token is stored with the file's record and never renewed. It opens nothing but the list of pages. */
const TOKEN_SECONDS = 20 * 365 * 86_400;

export interface Conversions extends Service {
  /** Never refuses: a task that finds the queue full has failed at once, with that reason. */
  start(request: ConversionRequest): { taskUuid: string; taskToken: string };
  status(taskUuid: string): ConversionStatus | undefined;
  /** Also when it failed. */
  finished(taskUuid: string): Promise<ConversionStatus>;
  /** Ends the task if it runs, and deletes its files. Never rejects. */
  remove(taskUuid: string): Promise<void>;
  /** Answers on the CDN's port. */
  cdn: RequestListener;
  close(): Promise<void>;
}

const refusal = (status: number, message: string) => new Bare({ message }, undefined, status);

/** Turns uploaded decks and documents into pages for the board. */
export function createConversions(host: Host, limits = LIMITS): Conversions {
  const shelf = new Shelf(path.join(host.settings.dataDir, 'convert'));
  const tasks = new Tasks(host, shelf, limits);

  function answer({ params, headers }: Call): Bare {
    const token = host.tokens.open('task', headers.token);
    if ('error' in token || token.claims.task !== params.task)
      return refusal(401, 'The token is not one of this task');
    const status = tasks.status(token.claims.task);
    return status ? new Bare(status) : refusal(404, 'No such task');
  }

  return {
    start(request) {
      const taskUuid = tasks.start(request);
      return { taskUuid, taskToken: host.tokens.sign('task', { task: taskUuid }, TOKEN_SECONDS) };
    },
    status: (uuid) => tasks.status(uuid),
    finished: (uuid) => tasks.finished(uuid),
    remove: (uuid) =>
      tasks.remove(uuid).catch((error: unknown) => host.log(`conversion ${uuid} can't be deleted`, error)),
    cdn: createCdn(host, shelf.packages),
    routes: (router) => void router.on('GET', '/v5/conversions/:task', answer),
    close: () => tasks.close(),
  };
}
