import { readdirSync } from 'node:fs';
import path from 'node:path';
import { buildAll, checkNode, installPackages, ROOT, stop } from './prepare.js';

// Prints the measured figures: all of them, or those whose file name holds a word given.
checkNode();
await installPackages();
await buildAll();
process.chdir(ROOT);

const ENDING = '.bench.ts';
const all = readdirSync('bench').filter((name) => name.endsWith(ENDING));
const wanted = process.argv.slice(2);
const files = all.filter((name) => !wanted.length || wanted.some((word) => name.includes(word)));
if (!files.length) stop(`There are: ${all.map((name) => path.basename(name, ENDING)).join(', ')}`);

const { createServer } = await import('vite');
// It only runs TypeScript here and serves no page.
const vite = await createServer({
  configFile: false,
  server: { middlewareMode: true, ws: false, watch: null },
  optimizeDeps: { noDiscovery: true },
  appType: 'custom',
});
// What is measured has logs of its own. They would bury the table, and printing them takes time.
const print = console.log;
console.debug = console.info = console.log = () => {};

for (const file of files) {
  print(`\n${path.basename(file, ENDING)}`);
  const { default: measure } = await vite.ssrLoadModule(`/bench/${file}`);
  const rows = await measure();
  const width = Math.max(...rows.map(({ name }) => name.length));
  for (const { name, value, note } of rows)
    print(`  ${name.padEnd(width)}  ${value}${note ? `  (${note})` : ''}`);
}
await vite.close();
process.exit(0);
