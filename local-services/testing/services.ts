import { mkdtempSync, rmSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { start, type Running } from '../main';
import { readSettings } from '../settings';

/** Any free ports. */
export const FREE_PORTS = { PORT: '0', CDN_PORT: '0', REPORT_PORT: '0', CHUNK_PORT: '0' };

export function temporaryFolder(): { folder: string; remove(): void } {
  const folder = mkdtempSync(path.join(tmpdir(), 'classroom-'));
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}

/** Services of a test's own, on free ports and in a folder of their own. `page` as in `start`. */
export async function startServices(
  env: Record<string, string> = {},
  page?: RequestListener,
): Promise<Running> {
  const { folder, remove } = temporaryFolder();
  const running = await start(readSettings({ ...FREE_PORTS, DATA_DIR: folder, ...env }, ['--test']), page);
  return {
    ...running,
    async close() {
      await running.close();
      remove();
    },
  };
}
