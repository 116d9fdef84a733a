/*
 * Runs the upload and download managers against a stubbed fetch whose status and delay depend on
 * the server asked. Each case starts one run and moves the fake clock on until the first final
 * event, which is compared with the expected one. The download cases also compare the order in
 * which servers were asked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LogFilter, Logger } from '../foundation/logger';
import { ChunkDownloadManager } from './chunk-download-manager';
import type { ChunkManager } from './chunk-manager';
import { ChunkUploadManager } from './chunk-upload-manager';

// Slow and broken servers, on a clock of the test's own.

const CHUNK = 32_768;
const access = { ticket: 't', instance: '1', loginOpt: '0', isAreaCN: false };
const logger = new Logger(LogFilter.OFF);

/** The last number of each asked server's address. */
let asked: number[];

function serve(answer: (server: number) => Response, ms = (_server: number) => 0): void {
  vi.stubGlobal('fetch', async (url: string) => {
    const server = Number(/(\d+)\.edge/.exec(url)![1]);
    asked.push(server);
    await new Promise((resolve) => setTimeout(resolve, ms(server)));
    return answer(server);
  });
}

/**
 * The first event wins. There is no listener for multiTimeOut and no second run here, so a run
 * stopped that way ends with the watchdog's timedOut.
 */
async function outcomeOf(manager: ChunkManager, begin: () => void): Promise<string> {
  let outcome = '';
  for (const event of ['finished', 'error', 'timedOut'] as const)
    manager.on(event, () => (outcome ||= event));
  manager.watch();
  begin();
  // The asynchronous form lets promises settle between timers, which the chain from answer to next
  // request needs.
  while (!outcome) await vi.advanceTimersByTimeAsync(500);
  manager.close();
  return outcome;
}

async function uploadTo(servers: number[]): Promise<string> {
  const manager = new ChunkUploadManager(
    { ...access, hashStr: '', file: new Uint8Array(6 * CHUNK) },
    {},
    logger,
  );
  await manager.initChunks(1);
  manager.addServers(servers);
  return outcomeOf(manager, () => manager.uploadToServers());
}

beforeEach(() => {
  asked = [];
  // The rxjs timers run on setInterval, so faking setTimeout alone would leave the watchdog and
  // the pauses on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Each finished chunk starts the 120 s watchdog anew, so 25 s a chunk passes however long the
// whole upload takes. Status 200 counts as a failure and is retried until the manager gives up.
test.each([
  ['takes 25 s for a chunk', 201, 25_000, 'finished'],
  ['never answers', 201, 1e9, 'timedOut'],
  ['answers 200 and not 201', 200, 0, 'error'],
])('an upload to a server that %s', async (_what, status, ms, expected) => {
  serve(
    () => new Response(null, { status }),
    () => ms,
  );
  expect(await uploadTo([1])).toBe(expected);
});

// Server 2 answers 500 at once in both cases. While server 1 is busy the waits are not counted as
// failures, so the slow upload can finish.
test.each([
  ['the other is slow but works', 201, 25_000, 'finished'],
  ['the other is broken too', 500, 200, 'error'],
])('an upload with a broken server, when %s', async (_what, status, ms, expected) => {
  serve(
    (server) => new Response(null, { status: server === 1 ? status : 500 }),
    (server) => (server === 1 ? ms : 0),
  );
  expect(await uploadTo([1, 2])).toBe(expected);
});

// The list [0] means no server of its own, so server 2 is asked at once as a main server. The
// body's four bytes match the size of 4, which keeps progress from overflowing.
test.each([
  ['all servers fail', [1], 0, 'error', [1, 1, 1, 2, 3, 3, 3]],
  ['only the second backup works', [1], 3, 'finished', [1, 1, 1, 2, 3]],
  ['there are backups only', [0], 2, 'finished', [2]],
])('a download when %s', async (_what, servers, working, expected, requests) => {
  serve((server) => new Response('PK\x03\x04', { status: server === working ? 200 : 500 }));
  const manager = new ChunkDownloadManager(
    { ...access, hashHexStr: '', size: 4, zone: 1, unit: 1 },
    {},
    logger,
  );
  manager.setInfoByResponse({ serverList: [servers], backupList: [[2, 3]], unit: 1 });
  expect([await outcomeOf(manager, () => manager.downloadChunks()), asked]).toEqual([expected, requests]);
});
