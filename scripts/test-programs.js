import { existsSync } from 'node:fs';
import { run, stop } from './prepare.js';

/** The programs that the tests need beside the npm packages. */
export async function installTestPrograms() {
  await installBrowser();
  await installTurnServer();
  await installFirefox();
  await installOfficeProgram();
}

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
