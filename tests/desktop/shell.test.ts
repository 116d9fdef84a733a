/*
 * Checks the desktop shell from both sides: how the program starts and ends with its window and
 * services, and what a page in it can reach. The first test lets the program start services of its
 * own, while the other two point it at running ones that serve a small listening page. Messages
 * from the shell gather in the page's global `told`, which is read only after `doGzip()` has
 * answered. The last test drives the engine directly, without the client around it.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { OrvanaRtcEngine } from '../../shell/engine';
import { useServices } from '../support/use';
import { freePort, PATIENCE, useDesktop } from './desktop';

/** Notes what the shell tells it, from its first script on. */
const LISTENING_PAGE = `<!doctype html><title>blank</title><script>
  told = [];
  for (const channel of ['appPath', 'initialize']) globalThis.ipc?.on(channel, () => told.push(channel));
</script>`;

const services = useServices({
  page: (_request, response) =>
    void response.writeHead(200, { 'Content-Type': 'text/html' }).end(LISTENING_PAGE),
});
const openDesktop = useDesktop();

/**
 * A reply with an error status still counts as an answer. Just a failed connection gives false.
 */
const isAnswering = (address: string) => fetch(address).then(Boolean, () => false);

/** The globals of the bridge script, and those through which a page would get further. */
const globalsOf = (frame: Frame | Page) =>
  frame.evaluate(() =>
    ['ipc', 'rtcEngine', 'doGzip', 'shellPort', 'postToShell', 'require', 'process', 'child_process'].filter(
      (name) => name in globalThis,
    ),
  );

it('starts the services with its window, tells each page where logs go, and ends both on "close"', async () => {
  // Nothing listens on a port that was just free, so whatever answers there was started by the
  // program. With '0' the system picks the other ports.
  const PORT = String(await freePort());
  const { person, dataDir, ended } = await openDesktop({
    PORT,
    REPORT_PORT: '0',
    CDN_PORT: '0',
    CHUNK_PORT: '0',
  });
  const { page } = person;
  await page.getByRole('button', { name: 'Enter' }).waitFor(PATIENCE);
  expect(await page.evaluate(() => [outerWidth, outerHeight])).toEqual([1035, 720]);

  // An init script runs before the page's own scripts, but not on a page that is already loaded,
  // hence the reload.
  await page.addInitScript(`
    told = [];
    for (const channel of ['appPath', 'initialize']) ipc.on(channel, (paths) => told.push([channel, paths]));`);
  await page.reload();
  await page.waitForFunction('told.length');
  // Its answer comes after whatever else was sent for this load.
  await page.evaluate('doGzip()');
  const logs = path.join(dataDir, 'desktop');
  const videoSourceLog = path.join(logs, 'log', 'video_source_orvana_sdk.log');
  // One entry and no more: loading a page doesn't bring 'initialize', which the next test gets by
  // calling the engine.
  expect(await page.evaluate('told')).toEqual([['appPath', [logs, videoSourceLog]]]);
  expect(existsSync(await page.evaluate<string>('dstPath'))).toBe(true);

  // The timeout lets `evaluate` return first. Sent directly, the message could close the window
  // while the call still waits for its result.
  await page.evaluate(() => void setTimeout(() => ipc!.send('close')));
  expect(await ended).toBe(0);
  expect(await isAnswering(`http://localhost:${PORT}`)).toBe(false);
});

it('uses the services that run, and keeps files, other origins and the line to itself from its page', async () => {
  const { origin, settings } = services();
  const { person, dataDir, ended } = await openDesktop({ PORT: String(settings.port) });
  const { page, context } = person;
  // Names come back in the order of the list in `globalsOf`, so this also says that the five
  // others are absent.
  expect(await globalsOf(page)).toEqual(['ipc', 'rtcEngine', 'doGzip']);

  const results = await page.evaluate(
    (other) => {
      const engine = rtcEngine!;
      // The second path begins with the allowed one and climbs out of it, so comparing beginnings
      // wouldn't be enough. The answers below are 0 for `initialize`, -2 for both strange paths
      // and 0 for the log's own.
      const paths = [other, `${logPath}/../../stolen`, logPath!];
      return [engine.initialize('app'), ...paths.map((file) => engine.setLogFile(file))];
    },
    path.join(dataDir, 'stolen'),
  );
  expect(results).toEqual([0, -2, -2, 0]);
  await page.evaluate('doGzip()');
  expect(await page.evaluate('told')).toEqual(['appPath', 'initialize']);
  const log = path.join(dataDir, 'desktop', 'log');
  expect(readdirSync(dataDir, { recursive: true }).filter((name) => name.includes('stolen'))).toEqual([]);
  expect(readFileSync(path.join(log, 'orvana_sdk.log'), 'utf8')).toContain('initialize');

  // Another port of this machine shares the page's process; another name doesn't.
  const strangers = [`http://localhost:${settings.reportPort}/`, `http://127.0.0.1:${settings.port}/`];
  for (const src of strangers) {
    await page.evaluate((address) => {
      const frame = Object.assign(document.createElement('iframe'), { src: address });
      document.body.append(frame);
      return new Promise((resolve) => frame.addEventListener('load', () => resolve(true)));
    }, src);
    // Compares whole addresses, so `strangers` needs its closing slashes: the browser reports them
    // that way.
    const frame = page.frames().find((each) => each.url() === src)!;
    expect(await globalsOf(frame)).toEqual([]);

    // Waits from before the navigation starts, or the failure could pass unheard.
    const refused = page.waitForEvent('requestfailed');
    await page.evaluate((address) => void (location.href = address), src);
    await refused;
    expect(await page.evaluate(() => location.origin)).toBe(origin);
  }

  const [popup] = await Promise.all([
    context.waitForEvent('page'),
    page.evaluate(`void open('${strangers[0]}')`),
  ]);
  await popup.waitForLoadState();
  expect(await globalsOf(popup)).toEqual([]);
  // Means something only because this window was opened without `NO_QUESTIONS`, which would allow
  // the camera to every page.
  expect(
    await popup.evaluate(async () => (await navigator.permissions.query({ name: 'camera' })).state),
  ).not.toBe('granted');

  // Closing the page ends the program as 'close' does, but the services were there before it and
  // have to outlive it.
  await page.close();
  expect(await ended).toBe(0);
  expect(await isAnswering(origin)).toBe(true);
});

it('sends only in role 1, and receives in a sub-channel', async () => {
  const { origin, settings } = services();
  const { person } = await openDesktop({ DESKTOP_START_URL: origin });
  const { page } = person;
  await page.addScriptTag({ url: '/settings.js' });
  const [mine, other] = await Promise.all(
    [1, 2].map((uid) => services().token('rtc', { channel: 'side', uid })),
  );
  // Streams without a single packet are left out, so one that is merely set up doesn't count as
  // sending or receiving.
  const streams = async (direction: string) =>
    (await person.connections())
      .flatMap((connection) => connection.streams)
      .filter((stream) => stream.direction === direction && stream.packets > 0)
      .map(({ kind }) => kind)
      .sort();

  // The engine meets itself: it sends through its main channel, and receives that through the other.
  const engine = await page.evaluateHandle(() => rtcEngine as OrvanaRtcEngine);
  await engine.evaluate(
    async (rtc, [appId, mainToken, sideToken]) => {
      const until = (source: Pick<OrvanaRtcEngine, 'on'>, event: string) =>
        new Promise((resolve) => source.on(event, resolve));
      rtc.initialize(appId);
      rtc.enableLocalVideo(true);
      rtc.enableLocalAudio(true);
      rtc.joinChannel(mainToken!, 'side', '', 1);
      const side = rtc.createChannel('side');
      side.joinChannel(sideToken!, '', 2);
      rtc.setupRemoteVideo(1, document.body, 'side');
      await Promise.all([until(side, 'userJoined'), until(rtc, 'networkquality')]);
    },
    [settings.appId, mine, other],
  );
  // Camera and microphone are captured already, yet no connection is open, since nobody has taken
  // role 1 so far.
  expect(await person.tracks()).toHaveLength(2);
  expect((await person.connections()).filter(({ state }) => state !== 'closed')).toEqual([]);

  await engine.evaluate((rtc) => rtc.setClientRole(1));
  await expect.poll(() => streams('in'), PATIENCE).toEqual(['audio', 'video']);
  await page.waitForFunction(() => document.querySelector('body > video[style*=cover]'));
  await engine.evaluate((rtc) => rtc.setClientRole(2));
  await expect.poll(() => streams('out'), PATIENCE).toEqual([]);

  await engine.evaluate((rtc) => rtc.release());
  // Tracks and connections go into one list, so a failure shows whatever `release` left behind.
  const left = async () => [
    ...(await person.tracks()).filter(({ state }) => state === 'live'),
    ...(await person.connections()).filter(({ state }) => state !== 'closed'),
  ];
  await expect.poll(left, PATIENCE).toEqual([]);
});
