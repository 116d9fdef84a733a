import { existsSync } from 'node:fs';
import { run, stop } from './prepare.js';

const FONTS = [
  { what: 'a font with Chinese letters', patterns: [':lang=zh'], debian: 'fonts-noto-cjk' },
  { what: 'Arial or its like', patterns: ['Arial', 'Liberation Sans'], debian: 'fonts-liberation' },
];

/** The programs and fonts that the tests need beside the npm packages. */
export async function installTestPrograms() {
  await installBrowser();
  await installFonts();
  await installTurnServer();
  await installFirefox();
  await installOfficeProgram();
}

async function installBrowser() {
  const { chromiumPath } = await import('../tools/chromium.js');
  if (chromiumPath()) return;
  if (!canInstall()) stop('The tests need Chromium: install it, or set CHROMIUM to the path of one.');
  const { code, output } = await install(['chromium']);
  if (code !== 0) stop(`Chromium can't be installed:\n${output.trim()}`);
}

/** A system without fontconfig brings such fonts itself. */
async function installFonts() {
  for (const { what, patterns, debian } of FONTS) {
    const isMissing = async () => {
      const lists = await Promise.all(patterns.map((pattern) => run('fc-list', [pattern], { quiet: true })));
      return lists.every(({ code, output }) => (code === 0 ? output.trim() === '' : canInstall()));
    };
    if ((await isMissing()) && canInstall()) await install(['fontconfig', debian]);
    if (await isMissing()) console.log(`Some tests need ${what}: install it (${debian} on Debian).`);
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
  if (!(await isOnPath('turnserver')) && canInstall()) await install(['coturn']);
  if (!(await isOnPath('turnserver')))
    console.log('coturn is not installed: the call through the proxy is skipped.');
}

/** It converts .ppt, .doc and .docx, and draws thumbnails and charts. Those tests are skipped without it. */
async function installOfficeProgram() {
  if (!(await isOnPath('soffice')) && canInstall())
    await install(['libreoffice-impress', 'libreoffice-writer']);
  if (!(await isOnPath('soffice')))
    console.log('No office program: the conversions that need one are skipped.');
}

async function isOnPath(program) {
  return (await run('sh', ['-c', `command -v ${program}`], { quiet: true })).code === 0;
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
