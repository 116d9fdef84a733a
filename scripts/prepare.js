import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** What has to be there before anything runs: the right Node, the packages, a fresh build. */

export const ROOT = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

const OLDEST_NODE = [20, 19];

/** What a build is made from. */
const SOURCES = [
  'src',
  'tools',
  'local-services',
  'shell',
  'public',
  'index.html',
  'record.html',
  'package-lock.json',
];
const CONFIGS = ['vite.config.ts', 'vite.services.config.ts', 'vite.shell.config.ts'];

/** Says what is wrong in one line and ends. */
export function stop(line) {
  console.error(line);
  process.exit(1);
}

export function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor >= OLDEST_NODE[1])) return;
  stop(`This needs Node ${OLDEST_NODE.join('.')} or newer; you have ${process.versions.node}.`);
}

/** Runs a program in the project's folder; resolves with its exit code and, when `quiet`, its output. */
export function run(command, args, { quiet = false, env = {} } = {}) {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: ROOT,
      env: { ...process.env, ...env },
      stdio: quiet ? ['ignore', 'pipe', 'pipe'] : 'inherit',
    });
    let output = '';
    child.stdout?.on('data', (chunk) => (output += chunk));
    child.stderr?.on('data', (chunk) => (output += chunk));
    child.on('error', (error) => resolve({ code: 1, output: String(error) }));
    child.on('close', (code) => resolve({ code: code ?? 1, output }));
  });
}

/** Node says the one, the bundler the other. */
const isDiskFull = (output) => /ENOSPC|No space left/i.test(output);

const hashOf = (text) => createHash('sha256').update(text).digest('hex');

const readText = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

/** What npm has kept serves first, unasked. It may be older than a version wanted here: then npm asks. */
async function installFromLock() {
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const install = (...options) =>
    run(npm, ['ci', '--loglevel=warn', '--no-audit', '--no-fund', ...options], { quiet: true });
  const result = await install('--prefer-offline');
  return /ETARGET/.test(result.output) ? install() : result;
}

/** Installs the packages unless those of this very lock file are there. */
export async function installPackages() {
  const stamp = path.join(ROOT, 'node_modules', '.installed');
  const wanted = hashOf(readText(path.join(ROOT, 'package-lock.json')));
  if (readText(stamp) === wanted) return;
  console.log('Installing packages …');
  const { code, output } = await installFromLock();
  // npm only warns of files that found no room, and calls it a success.
  if (isDiskFull(output)) stop('The disk is full: the packages need about 500 MB.');
  if (code !== 0) stop(`The packages can't be installed:\n${output.trim()}`);
  writeFileSync(stamp, wanted);
}

/** Name, size and time of every file below. */
function* fingerprint(entry) {
  if (!existsSync(entry)) return;
  const stat = statSync(entry);
  if (!stat.isDirectory()) yield `${path.relative(ROOT, entry)} ${stat.size} ${stat.mtimeMs}`;
  else for (const name of readdirSync(entry).sort()) yield* fingerprint(path.join(entry, name));
}

/** Builds page and services unless nothing has changed since the last build. */
export async function buildAll() {
  const stamp = path.join(ROOT, 'dist', '.built');
  const sources = [...SOURCES, ...CONFIGS].flatMap((name) => [...fingerprint(path.join(ROOT, name))]);
  const wanted = hashOf(sources.join('\n'));
  if (readText(stamp) === wanted) return;
  console.log('Building …');
  const vite = path.join(ROOT, 'node_modules', 'vite', 'bin', 'vite.js');
  for (const config of CONFIGS) {
    const { code, output } = await run(process.execPath, [vite, 'build', '-c', config], { quiet: true });
    if (code !== 0)
      stop(isDiskFull(output) ? 'The disk is full: the build needs about 50 MB.' : output.trim());
  }
  writeFileSync(stamp, wanted);
}
