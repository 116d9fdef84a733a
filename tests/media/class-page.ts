import type { Role } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { writePage } from '../support/page';

const PAGE = `<!doctype html><title>class</title>
<script src="/settings.js"></script>
<script type="module" src="./class.js"></script>`;

/** Builds a page that has the real stores and no screens. */
export const writeClassPage = (folder: string): Promise<void> =>
  writePage(folder, PAGE, {
    build: {
      rolldownOptions: { input: 'tests/media/page/index.ts', output: { entryFileNames: 'class.js' } },
    },
  });

/** Somebody who stands before the door: `member.join()` takes him in. */
export async function comeToClass({ page }: Person, name: string, role: Role, room: string): Promise<void> {
  await page.waitForFunction(() => 'comeToClass' in globalThis);
  await page.evaluate((args) => globalThis.comeToClass(...args), [name, role, room] as const);
}
