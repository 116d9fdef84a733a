import type { Page } from 'playwright-core';
import { coursewareWorker } from '../../tools/courseware-worker';
import { writePage } from '../support/page';

export const filesPage = (origin = ''): string => `<!doctype html><title>files</title>
<link rel="icon" href="data:,">
<input type="file">
<script src="${origin}/settings.js"></script>
<script type="module" src="${origin}/files.js"></script>`;

/** Builds a page that has the upload, the cache and the worker, and nothing of the classroom around them. */
export const writeFilesPage = (folder: string, entry = 'tests/files/in-page.ts'): Promise<void> =>
  writePage(folder, filesPage(), {
    plugins: [coursewareWorker],
    publicDir: false,
    define: { 'process.env.NODE_ENV': '"production"' },
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: { lib: { entry, formats: ['es'], fileName: 'files' } },
  });

/** Until it serves the page. */
export async function bringWorker(page: Page): Promise<void> {
  await page.evaluate(() => files.registerServiceWorker());
  await page.waitForFunction(() => navigator.serviceWorker.controller);
}

/** The second visit: the worker was installed in the first, and serves the page from its start. */
export async function comeAgain(page: Page): Promise<void> {
  await bringWorker(page);
  await page.reload();
}
