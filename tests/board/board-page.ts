import { Role, RoomType } from '../../src/wire/rest';
import type { Person } from '../support/browser';
import { writePage } from '../support/page';
import type { Services } from '../support/services';

/** 800 by 600, so that points are easy to name. */
const PAGE = `<!doctype html><title>board</title>
<link rel="icon" href="data:,">
<style>body { margin: 0 } #board { width: 800px; height: 600px; background: #fff }</style>
<div id="board"></div>
<script src="/settings.js"></script>
<script type="module" src="./board.js"></script>`;

/**
 * Builds a page that has the board with its store, and nothing of the classroom around it. During
 * development the model makes checks of itself.
 */
export function writeBoardPage(
  folder: string,
  mode: 'development' | 'production' = 'development',
): Promise<void> {
  return writePage(folder, PAGE, {
    // Both, or the mode that the builder itself runs in would decide on the checks.
    define: {
      'process.env.NODE_ENV': JSON.stringify(mode),
      'import.meta.env.DEV': String(mode === 'development'),
    },
    oxc: { jsx: { runtime: 'automatic', development: mode === 'development' } },
    build: { lib: { entry: 'tests/board/in-page.ts', formats: ['es'], fileName: 'board' } },
  });
}

/** Joins a board of a small class in that page, and shows it. */
export async function comeToBoard(
  services: Services,
  { page }: Person,
  name: string,
  boardId: string,
  userRole: Role = Role.student,
): Promise<void> {
  const visitor = {
    boardId,
    boardToken: await services.token('board', { room: boardId, user: name }),
    userUuid: name,
    userName: name,
    userRole,
    roomType: RoomType.smallClass,
  };
  await page.waitForFunction(() => 'openBoard' in globalThis);
  await page.evaluate((who) => openBoard(who), visitor);
}
