import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { buildAll, checkNode, installPackages, ROOT, run, stop } from './prepare.js';

checkNode();
await installPackages();
await installBrowser();
await installTurnServer();
await installFirefox();

const bin = (name) => path.join(ROOT, 'node_modules', '.bin', name);

/** @type {[name: string, command: string, args: string[]][]} */
const CHECKS = [
  ['types', bin('tsc'), ['-p', '.']],
  ['types of the worker', bin('tsc'), ['-p', 'src/infra/sw']],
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

/**
 * One after the other: pages that draw, play and talk need the machine's time, and three lessons at once
 * fill it. `npx vitest run --project class` runs one of them alone.
 */
const RUNS = [
  ['--project', 'node', '--project', 'dom'],
  ['--project', 'browser'],
  ['--project', 'class', '--maxWorkers', '3'],
];

const results = path.join(ROOT, 'dist', 'test-results.json');
let passed = CHECKS.length - failed.length;
let broken = failed.length;
for (const selection of RUNS) {
  rmSync(results, { force: true });
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${results}`];
  const { code } = await run(bin('vitest'), ['run', ...selection, ...reporters]);
  const { numPassedTests = 0, numFailedTests = 0 } = existsSync(results)
    ? JSON.parse(readFileSync(results, 'utf8'))
    : {};
  passed += numPassedTests;
  // A run that broke off counts, also when no test of it failed.
  broken += numFailedTests || (code === 0 && numPassedTests > 0 ? 0 : 1);
}
console.log(`\n${passed} passed, ${broken} failed`);
process.exit(broken === 0 ? 0 : 1);

/** Chromium, and a font with Chinese letters, from the system's own packages where that is possible. */
async function installBrowser() {
  const { chromiumPath } = await import('../tools/chromium.js');
  const fontList = await run('fc-list', [':lang=zh'], { quiet: true });
  const hasFont = fontList.code === 0 && fontList.output.trim() !== '';
  if (chromiumPath() && hasFont) return;
  const packages = [...(chromiumPath() ? [] : ['chromium']), ...(hasFont ? [] : ['fonts-noto-cjk'])];
  if (canInstall()) {
    const { code, output } = await install(packages);
    if (code !== 0) stop(`${packages.join(' and ')} can't be installed:\n${output.trim()}`);
  } else if (!chromiumPath()) {
    stop('The tests need Chromium: install it, or set CHROMIUM to the path of one.');
  } else if (fontList.code === 0) {
    console.log('No font here has Chinese letters: install one (fonts-noto-cjk on Debian).');
  }
}

/** One lesson and one download run in Firefox; all other tests do without it. */
async function installFirefox() {
  const { firefoxPath } = await import('../tools/firefox.js');
  if (!firefoxPath() && canInstall()) await install(['firefox-esr']);
  if (!firefoxPath())
    console.log('No Firefox: its tests are skipped. Install it, or set FIREFOX to its path.');
}

/** The test of the cloud proxy needs a real TURN server, and is skipped without one. */
async function installTurnServer() {
  const isThere = async () => (await run('sh', ['-c', 'command -v turnserver'], { quiet: true })).code === 0;
  if (!(await isThere()) && canInstall()) await install(['coturn']);
  if (!(await isThere())) console.log('coturn is not installed: the call through the proxy is skipped.');
}

function canInstall() {
  return existsSync('/etc/debian_version') && process.getuid?.() === 0;
}

async function install(packages) {
  console.log(`Installing ${packages.join(' and ')} …`);
  const options = { quiet: true, env: { DEBIAN_FRONTEND: 'noninteractive' } };
  await run('apt-get', ['update', '-qq'], options);
  return run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], options);
}
