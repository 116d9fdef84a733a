import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { build } from 'vite';

/** 800 by 600, so that points are easy to name. */
const PAGE = `<!doctype html><title>board</title>
<link rel="icon" href="data:,">
<style>body { margin: 0 } #board { width: 800px; height: 600px; background: #fff }</style>
<div id="board"></div>
<script src="/settings.js"></script>
<script type="module" src="./board.js"></script>`;

/** Builds a page that has the board with its store, and nothing of the classroom around it. */
export async function writeBoardPage(folder: string): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'error',
    // With the checks that the model makes of itself during development.
    define: { 'process.env.NODE_ENV': '"development"' },
    build: {
      outDir: folder,
      emptyOutDir: false,
      minify: false,
      target: 'es2022',
      lib: { entry: 'tests/board/in-page.ts', formats: ['es'], fileName: 'board' },
    },
  });
  await writeFile(path.join(folder, 'index.html'), PAGE);
}
