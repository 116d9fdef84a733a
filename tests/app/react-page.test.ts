/*
 * Builds a React page around the component quoted in the embedding guide, serves it from an HTTP
 * server of its own and walks one user through its lessons. The code block goes into the bundle
 * through a plugin, while the settings and the SDK come from the origin of the services. Console
 * messages are collected along the way. At the end the sockets, tracks, connections and text of
 * the page must be back to those of a page without a lesson.
 */
import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import { writePage } from '../support/page';
import { usePeople, useServices } from '../support/use';

const services = useServices();
const people = usePeople();

/** The component that the guide gives to copy. */
const [, recipe] = /```tsx\n([^]*?)```/.exec(readFileSync('docs/embedding.md', 'utf8'))!;
const RECIPE_FILE = path.resolve('tests/app/react-page/guide.tsx');
/**
 * Gives the guide's text in place of a file. The path ending in .tsx makes the builder read it as
 * TypeScript with JSX, and its relative imports start from that folder.
 */
const guide = {
  name: 'guide',
  resolveId: (id: string) => (id === './guide' ? RECIPE_FILE : null),
  load: (id: string) => (id === RECIPE_FILE ? recipe : null),
};

/**
 * The classic script runs during parsing, and the module scripts after it in their order, so the
 * settings and the SDK are there when school.js starts.
 */
const htmlFor = (origin: string) => `<!doctype html><title>My school</title>
<link rel="icon" href="data:,">
<div id="school"></div>
<script src="${origin}/settings.js"></script>
<script type="module" src="${origin}/edu_sdk.bundle"></script>
<script type="module" src="/school.js"></script>`;

const { folder, remove } = temporaryFolder();
let school: Server;
beforeAll(async () => {
  const input = 'tests/app/react-page/index.tsx';
  await writePage(folder, '', {
    plugins: [guide],
    // StrictMode does its work in development only.
    mode: 'development',
    define: { 'process.env.NODE_ENV': '"development"' },
    build: { rolldownOptions: { input, output: { entryFileNames: 'school.js' } } },
  });
  school = createServer((request, response) => {
    // Has to come before the fallback, which answers other paths, such as /lessons/3, with the
    // page itself.
    if (request.url === '/serviceWorker') return void response.writeHead(404).end();
    const isScript = request.url === '/school.js';
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html');
    response.end(isScript ? readFileSync(path.join(folder, 'school.js')) : htmlFor(services().origin));
  }).listen(0);
  // Before this event `address()` has no port to give.
  await new Promise((resolve) => school.once('listening', resolve));
});
afterAll(() => {
  school.close();
  remove();
});

it('goes through five lessons of a React page with StrictMode and a router, and leaves nothing behind', async () => {
  const amy = await people.open(`http://localhost:${(school.address() as AddressInfo).port}/`);
  const { page } = amy;
  const complaints: string[] = [];
  page.on('console', (line) => {
    const text = line.text();
    // Who leaves while his camera is being published ends that, and the client's log says so.
    if (/OPERATION_ABORTED|WS_ABORT/.test(text)) return;
    // The message about the worker is kept whatever its level, since the last check wants exactly
    // that one.
    if (line.type() === 'error' || text.includes('no worker')) complaints.push(text);
  });
  const next = () => page.getByText('Next lesson').click();
  const isIn = (lesson: number) =>
    expect
      .poll(() => services().state(`lesson${lesson}`), { timeout: 30_000 })
      .toMatchObject({ rtm: { members: ['amy'] } });

  await page.getByText('First lesson').click();
  await isIn(1);
  await next();
  await isIn(2);
  // Away amid the launch of the third, and from the fourth before it has begun.
  const { appId } = services().settings;
  // Holds one configuration request for a second, so that the click away from lesson 3 falls into
  // its launch. The wait for the request is set up before the click, or a quick request could be
  // missed.
  await services().stage({ match: `GET /cn/edu/apps/${appId}/v2/client/configs`, delay: 1000, times: 1 });
  const launching = page.waitForRequest('**/client/configs');
  await next();
  await launching;
  // Two clicks with no wait between them: 3 to 4, then at once 4 to 5.
  await next();
  await next();
  await isIn(5);
  await page.locator('#school').getByText('Lesson 5').waitFor();
  await page.getByText('Home').click();

  await expect.poll(() => services().state(), { timeout: 30_000 }).toMatchObject({ rtm: { sockets: 0 } });
  expect((await amy.tracks()).filter(({ state }) => state === 'live')).toEqual([]);
  expect((await amy.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);
  expect(await page.locator('#school').innerText()).toBe('First lesson');
  // The school doesn't serve the courseware's worker: that is worth a line, and no more.
  expect(complaints).toEqual([expect.stringContaining('this site has no worker at ./serviceWorker')]);
}, 180_000);
