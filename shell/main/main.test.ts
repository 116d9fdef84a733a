/*
 * Drives MainProcess through a fake runtime and window, with real log files in a temporary folder.
 * What the program sends is parsed and kept in the window's list, and the tests play the page by
 * emitting events and messages. Each start() makes a folder of its own, which is removed after the
 * test.
 */
import { readdirSync, statSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import { Emitter } from '../../src/base/emitter';
import { MainProcess } from './index';
import { MAX_LOG_BYTES } from './log-files';
import type { MenuItem } from './menu';
import type { CrashReports, ShellRuntime, ShellWindow, WindowEvents } from './runtime';
import { readShellSettings } from './settings';

class FakeWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly sent: Record<string, unknown>[] = [];
  /**
   * By owner, so that a test sees whether the menu went to the application or to the window.
   */
  readonly menus: Partial<Record<string, MenuItem[]>> = {};
  readonly openDevTools = vi.fn<() => void>();
  center(): void {}
  show(): void {}
  close(): void {}

  /**
   * Stands for a page that loads at once, which sets off the notices of a real load.
   */
  async load(): Promise<void> {
    this.emit('loaded');
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text) as Record<string, unknown>);
  }

  installMenu(menu: MenuItem[], owner: string): void {
    this.menus[owner] = menu;
  }

  async ask(name: string, ...args: unknown[]): Promise<unknown> {
    // The count of messages so far serves as the id. After a start two notices are there, so the
    // first id is 2; its answer is the third message, and the next id is 3. This holds while
    // questions are asked one after the other.
    const id = this.sent.length;
    this.emit('message', JSON.stringify({ id, name, args }));
    // Answers come asynchronously, so the list is polled until one has this id.
    return vi.waitUntil(() => this.sent.find((message) => message.id === id));
  }
}

/**
 * Has no openExternal, so the program must get by without it. Tests set "focused" by hand, and
 * focusedWindow reads it at each call.
 */
class FakeRuntime extends Emitter<{ 'all-closed': []; activate: [] }> implements ShellRuntime {
  readonly appName = 'Classroom';
  readonly windows: FakeWindow[] = [];
  readonly shortcuts = new Map<string, () => void>();
  readonly startCrashReports = vi.fn<(options: CrashReports) => void>();
  focused?: FakeWindow;
  quit(): void {}
  async ready(): Promise<void> {}
  readonly listSources = async () => [];
  readonly focusedWindow = () => this.focused;
  readonly registerShortcut = (keys: string, action: () => void) => void this.shortcuts.set(keys, action);

  constructor(
    readonly platform: string,
    readonly logsDirectory: string,
  ) {
    super();
  }

  async createWindow(): Promise<FakeWindow> {
    this.windows.push(new FakeWindow());
    return this.windows.at(-1)!;
  }
}

const undo: (() => void)[] = [];
// splice(0) empties the list while handing it over, so no folder is removed twice.
afterEach(() => undo.splice(0).forEach((step) => step()));

async function start(platform = 'linux', env = {}) {
  const { folder, remove } = temporaryFolder();
  undo.push(remove);
  const runtime = new FakeRuntime(platform, folder);
  await new MainProcess(
    runtime,
    readShellSettings({ DESKTOP_START_URL: 'https://a.example', ...env }),
    '',
  ).start();
  return { runtime, window: runtime.windows[0]!, folder };
}

test('"appPath" follows every load, "initialize" only the first', async () => {
  const { window, folder } = await start();
  // The second load, after the one in start().
  await window.load();
  const log = (name: string) => path.join(folder, 'log', name);
  const source = log('video_source_orvana_sdk.log');
  const all = [
    log('orvana_sdk.log'),
    log('orvana_sdk.log.zip'),
    source,
    log('video_source_addon_orvana_sdk.log'),
  ];
  const appPath = { channel: 'appPath', payload: [folder, source] };
  expect(window.sent).toEqual([appPath, { channel: 'initialize', payload: all }, appPath]);
});

// "archive" is a known path but no log that can be written to, so looking up the path alone
// wouldn't refuse it. The object has a length but is no string. "constructor" is inherited by
// every plain object, so a careless lookup would find a function.
test.each([
  ['appendLog', '../stolen', 'text'],
  ['appendLog', 'archive', 'text'],
  ['appendLog', 'engine', { length: 1e9 }],
  ['constructor', 'process', ''],
])('a page that asks for %s %j %j is refused', async (name, ...args) => {
  const { window, folder } = await start();
  // Broken messages come first, and must not keep the next one from being answered.
  for (const text of ['', 'null', '{"id":1}']) window.emit('message', text);
  expect(await window.ask(name, ...args)).toHaveProperty('failure');
  // Not even the log folder exists: the check comes before anything is created.
  expect(readdirSync(folder)).toEqual([]);
});

test('a page that logs without end does not fill the disk', async () => {
  const { window, folder } = await start();
  // Each turn adds 1,000,000 bytes. The second reaches the limit of 2,000,000 without passing it;
  // the third makes 3,000,000, of which the last 1,000,000 are kept.
  for (let turn = 0; turn < 3; turn++) await window.ask('appendLog', 'engine', 'x'.repeat(MAX_LOG_BYTES / 2));
  expect(statSync(path.join(folder, 'log', 'orvana_sdk.log')).size).toBeLessThanOrEqual(MAX_LOG_BYTES);
});

const MENUS = ['File', 'Edit', 'View', 'Window', 'Log', 'About Orvana'];

test.each([
  ['darwin', { application: ['Classroom', ...MENUS] }],
  ['win32', { window: MENUS }],
  ['linux', {}],
])('the menu on %s', async (platform, expected) => {
  const { window } = await start(platform);
  const menus = Object.entries(window.menus);
  expect(Object.fromEntries(menus.map(([owner, menu]) => [owner, menu!.map(({ label }) => label)]))).toEqual(
    expected,
  );
  // Clicks the first entry under "Log" in each menu. One notice per menu must follow, and so none
  // on Linux.
  for (const [, menu] of menus) menu!.find(({ label }) => label === 'Log')!.submenu![0]!.click!();
  expect(window.sent.filter(({ channel }) => channel === 'export-log')).toHaveLength(menus.length);
});

test('crashes are reported only to an address that is set', async () => {
  expect((await start()).runtime.startCrashReports).not.toHaveBeenCalled();
  const { runtime } = await start('linux', { DESKTOP_CRASH_URL: 'https://crash.example' });
  // One window was made, so there is exactly one call.
  expect(runtime.startCrashReports.mock.calls).toMatchObject([[{ submitURL: 'https://crash.example' }]]);
});

test('the shortcut works while a window has the focus, and the dock brings a closed window back', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const { runtime, window } = await start('darwin');
  // The loop assigns the focus itself: the shortcut is pressed once without a focused window and
  // once with one, and only the second opens the tools.
  for (runtime.focused of [undefined, window]) runtime.shortcuts.get('Control+Shift+X')!();
  expect(window.openDevTools).toHaveBeenCalledTimes(1);
  // With the window still open this makes no new one. After "closed" the next "activate" does,
  // which gives two in all. The fake records a window before anything is awaited, so the count is
  // right at once.
  runtime.emit('activate');
  window.emit('closed');
  runtime.emit('activate');
  expect(runtime.windows).toHaveLength(2);
});
