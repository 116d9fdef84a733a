import { readdirSync } from 'node:fs';
import path from 'node:path';
import { buildAll, checkNode, installPackages, ROOT } from './prepare.js';

// Prints the measured figures: all of them, or those whose file name holds a word given.
checkNode();
await installPackages();
await buildAll();
process.chdir(ROOT);

const { createServer } = await import('vite');
const vite = await createServer({
  server: { middlewareMode: true, hmr: false, watch: null },
  appType: 'custom',
});
const wanted = process.argv.slice(2);
const files = readdirSync('bench').filter(
  (name) => name.endsWith('.bench.ts') && (!wanted.length || wanted.some((word) => name.includes(word))),
);
for (const file of files) {
  console.log(`\n${path.basename(file, '.bench.ts')}`);
  const { default: measure } = await vite.ssrLoadModule(`/bench/${file}`);
  const rows = await measure();
  const width = Math.max(...rows.map(({ name }) => name.length));
  for (const { name, value, note } of rows)
    console.log(`  ${name.padEnd(width)}  ${value}${note ? `  (${note})` : ''}`);
}
await vite.close();
process.exit(0);
