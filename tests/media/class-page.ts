import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { build } from 'vite';
import type { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';

const PAGE = `<!doctype html><title>class</title>
<script src="/settings.js"></script>
<script type="module" src="./class.js"></script>`;

/** Builds a page that has the real stores and no screens. */
export async function writeClassPage(folder: string): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      outDir: folder,
      emptyOutDir: false,
      minify: false,
      target: 'es2022',
      rolldownOptions: { input: 'tests/media/page/index.ts', output: { entryFileNames: 'class.js' } },
    },
  });
  await writeFile(path.join(folder, 'index.html'), PAGE);
}

/** Somebody who stands before the door: `member.join()` takes him in. */
export async function comeToClass({ page }: Person, name: string, role: Role, room: string): Promise<void> {
  await page.waitForFunction(() => 'comeToClass' in globalThis);
  await page.evaluate((args) => globalThis.comeToClass(...args), [name, role, room] as const);
}
