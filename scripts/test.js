import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { buildAll, checkNode, installPackages, ROOT, run, stop } from './prepare.js';

checkNode();
await installPackages();
await installBrowser();

const bin = (name) => path.join(ROOT, 'node_modules', '.bin', name);

/** @type {[name: string, command: string, args: string[]][]} */
const CHECKS = [
  ['types', bin('tsc'), ['-p', '.']],
  ['lint', bin('oxlint'), ['--type-aware']],
  ['format', bin('oxfmt'), ['--check']],
  ['unused code', bin('knip'), []],
];

const failed = [];
await Promise.all([
  buildAll(),
  ...CHECKS.map(async ([name, command, args]) => {
    const { code, output } = await run(command, args, { quiet: true });
    console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name}`);
    if (code !== 0) failed.push(`${name}:\n${output.trim()}`);
  }),
]);
for (const report of failed) console.error(`\n${report}`);

const results = path.join(ROOT, 'dist', 'test-results.json');
rmSync(results, { force: true });
const args = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${results}`];
const { code } = await run(bin('vitest'), args);

const { numPassedTests = 0, numFailedTests = 0 } = existsSync(results)
  ? JSON.parse(readFileSync(results, 'utf8'))
  : {};
const broken = numFailedTests + failed.length;
console.log(`\n${numPassedTests + CHECKS.length - failed.length} passed, ${broken} failed`);
process.exit(code === 0 && broken === 0 && numPassedTests > 0 ? 0 : 1);

/** Chromium, and a font with Chinese letters, from the system's own packages where that is possible. */
async function installBrowser() {
  const { chromiumPath } = await import('../tools/chromium.js');
  const fontList = await run('fc-list', [':lang=zh'], { quiet: true });
  const hasFont = fontList.code === 0 && fontList.output.trim() !== '';
  if (chromiumPath() && hasFont) return;
  const packages = [...(chromiumPath() ? [] : ['chromium']), ...(hasFont ? [] : ['fonts-noto-cjk'])];
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log(`Installing ${packages.join(' and ')} …`);
    const env = { DEBIAN_FRONTEND: 'noninteractive' };
    await run('apt-get', ['update', '-qq'], { quiet: true, env });
    const { code, output } = await run('apt-get', ['install', '-y', '-qq', ...packages], {
      quiet: true,
      env,
    });
    if (code !== 0) stop(`${packages.join(' and ')} can't be installed:\n${output.trim()}`);
  } else if (!chromiumPath()) {
    stop('The tests need Chromium: install it, or set CHROMIUM to the path of one.');
  }
}
