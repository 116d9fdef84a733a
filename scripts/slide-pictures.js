/*
 * Converts each chosen deck with local services started for this run, opens it in a Chromium page
 * and saves a screenshot of each slide. drawAll takes the decks in turn through convert and
 * drawDeck, on one browser page. A deck or slide that fails is reported and the rest go on, but
 * the exit code becomes 1. The page's build and the services' data lie in a temporary folder that
 * is removed at the end.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromiumPath } from '../tools/chromium.js';
import { buildAll, checkNode, installPackages, ROOT, stop } from './prepare.js';

// Writes <folder>/<deck>/<slide number>.png for every deck, or for those whose name holds a word given.
// A deck goes the way that it goes in a class: converter, CDN, loadPPT, Slide.

/** Pixels. */
const WIDTH = 960;
/**
 * Port 0 lets the system choose a free one, so services that run already don't collide with these.
 * convert reads the CDN's port from the host.
 */
const FREE_PORTS = { PORT: '0', CDN_PORT: '0', REPORT_PORT: '0', CHUNK_PORT: '0' };
const PAGE = `<!doctype html><meta charset="utf-8"><link rel="icon" href="data:,">
<script src="/settings.js"></script><script type="module" src="/page.js"></script>`;

const [from, to, ...words] = process.argv.slice(2);
if (!to) stop('Usage: npm run slide-pictures -- <folder of decks> <folder> [word in a name …]');
// npm runs a script in the project's folder, wherever it was called.
const [decks, pictures] = [from, to].map((folder) => path.resolve(process.env.INIT_CWD ?? '.', folder));
const names = readdirSync(decks)
  .filter((file) => file.endsWith('.pptx'))
  .map((file) => path.basename(file, '.pptx'))
  .filter((name) => !words.length || words.some((word) => name.includes(word)));
if (!names.length) stop(`There is no such .pptx file in ${decks}.`);

async function buildPage(outDir) {
  const { build } = await import('vite');
  // PAGE asks for /page.js, so the name must be fixed; by default Vite puts a hash in it.
  const output = { entryFileNames: 'page.js' };
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    build: { outDir, rolldownOptions: { input: 'tools/slide-pictures/page.tsx', output } },
  });
  writeFileSync(path.join(outDir, 'index.html'), PAGE);
}

async function startServices(folder) {
  const { start } = await import('../dist/services/main.js');
  const { readSettings } = await import('../dist/services/settings.js');
  const settings = readSettings({ ...process.env, ...FREE_PORTS, DATA_DIR: path.join(folder, 'data') }, []);
  return start({ ...settings, pageDir: path.join(folder, 'page') });
}

/** The package's address, its uuid and the number of its slides. */
async function convert({ conversions, host }, name) {
  const { taskUuid } = conversions.start({
    file: path.join(decks, `${name}.pptx`),
    ext: 'pptx',
    type: 'dynamic',
  });
  const { status, reason, progress } = await conversions.finished(taskUuid);
  if (status !== 'finished') throw new Error(reason);
  const url = `http://localhost:${host.settings.cdnPort}/dynamicConvert/${taskUuid}`;
  return { url, uuid: taskUuid, count: progress.totalPageSize };
}

const firstLine = (error) => error.message.split('\n')[0];

async function drawDeck(page, name, { url, uuid, count }) {
  // openDeck returns the height that goes with WIDTH; the viewport gets it before the first
  // screenshot.
  const height = await page.evaluate((deck) => globalThis.openDeck(...deck), [url, uuid, WIDTH]);
  await page.setViewportSize({ width: WIDTH, height });
  mkdirSync(path.join(pictures, name), { recursive: true });
  let drawn = 0;
  for (let number = 1; number <= count; number++) {
    try {
      // Files count from 1 and the page from 0: slide 1 is index 0 and becomes 1.png.
      await page.evaluate((index) => globalThis.showSlide(index), number - 1);
      await page.screenshot({ path: path.join(pictures, name, `${number}.png`) });
      drawn++;
    } catch (error) {
      console.log(`${name}, slide ${number}: ${firstLine(error)}`);
    }
  }
  console.log(`${name}: ${drawn} of ${count} slides`);
  // With 9 of 10 slides drawn this is false, and the whole run ends with code 1.
  return drawn === count;
}

/** Whether every slide of every deck was drawn. */
async function drawAll(services) {
  const { chromium } = await import('playwright-core');
  const browser = await chromium.launch({ executablePath: chromiumPath(), args: ['--disable-lcd-text'] });
  try {
    const page = await browser.newPage();
    page.on(
      'console',
      (message) => message.type() === 'error' && console.log(`  ${message.text().split('\n')[0]}`),
    );
    await page.goto(services.address);
    let complete = true;
    for (const name of names) {
      const drawing = convert(services, name).then((deck) => drawDeck(page, name, deck));
      // console.log returns undefined, so a deck that threw counts as incomplete, like one that
      // lacks a slide.
      if (!(await drawing.catch((error) => console.log(`${name}: ${firstLine(error)}`)))) complete = false;
    }
    return complete;
  } finally {
    await browser.close();
  }
}

checkNode();
await installPackages();
await buildAll();
// buildPage names its entry relative to the project's folder; the folders given by the caller were
// made absolute before this.
process.chdir(ROOT);
const folder = mkdtempSync(path.join(tmpdir(), 'slide-pictures-'));
try {
  await buildPage(path.join(folder, 'page'));
  const services = await startServices(folder);
  // The services close before the folder with their data is removed, even when drawing throws.
  process.exitCode = (await drawAll(services).finally(() => services.close())) ? 0 : 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}
