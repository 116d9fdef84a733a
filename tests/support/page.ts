import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { build, type UserConfig } from 'vite';

/** Writes a page that holds a part of the client and no more. `config` says how its script is built. */
export async function writePage(folder: string, html: string, config: UserConfig): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'error',
    ...config,
    build: { outDir: folder, emptyOutDir: false, minify: false, target: 'es2022', ...config.build },
  });
  await writeFile(path.join(folder, 'index.html'), html);
}
