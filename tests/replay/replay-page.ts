import type { Page } from 'playwright-core';
import type { PlayerImplement, RoomImplement } from '../../src/whiteboard';
import { writePage } from '../support/page';

declare global {
  // eslint-disable-next-line no-var
  var live: RoomImplement;
  // eslint-disable-next-line no-var
  var player: PlayerImplement;
}

const PAGE = `<!doctype html><title>replay</title><meta charset="utf-8">
<link rel="icon" href="data:,">
<style>body { margin: 0 } #board { width: 800px; height: 600px; background: #fff }</style>
<div id="board"></div>
<script src="/settings.js"></script>
<script type="module" src="./tavla.js"></script>`;

/** The whiteboard package on a page of its own, in the pieces in which a class gets it. */
export const writeReplayPage = (folder: string): Promise<void> =>
  writePage(folder, PAGE, {
    // Whatever mode the builder runs in: the model's checks of itself would be measured too.
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.env.DEV': 'false' },
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: { rolldownOptions: { input: 'tests/slides/in-page.ts', output: { entryFileNames: 'tavla.js' } } },
  });

export interface Ticket {
  room: string;
  roomToken: string;
  /** No view is made. */
  useMultiViews?: boolean;
}

/** Shows the board in the page, as `live` or as `player`. */
export async function show(page: Page, as: 'live' | 'player', ticket: Ticket): Promise<void> {
  await page.waitForFunction(() => 'tavla' in globalThis);
  await page.evaluate(
    async ([kind, options]) => {
      const { BanReport } = tavla.LoggerReportMode;
      const loggerOptions = { reportDebugLogMode: BanReport, reportQualityMode: BanReport };
      const plugins = tavla.createPlugins({ video2: tavla.videoPlugin2 });
      plugins.setPluginContext('video2', { identity: 'host' });
      const sdk = new tavla.TavlaWebSdk({ appIdentifier: 'local/classroom', loggerOptions, plugins });
      if (kind === 'live') globalThis.live = await sdk.joinRoom({ ...options, uuid: options.room });
      else globalThis.player = await sdk.replayRoom(options);
      globalThis[kind].bindHtmlElement(document.getElementById('board'));
    },
    [as, ticket] as const,
  );
}

/** Resolves when the service has all that was done in the live room. */
export const settle = (page: Page): Promise<void> =>
  page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const name = `settled ${Math.random()}`;
        live.addVennorEventListener(name, () => resolve());
        live.dispatchVennorEvent(name, null);
      }),
  );
