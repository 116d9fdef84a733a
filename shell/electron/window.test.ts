/*
 * Checks the Electron window without Electron: the package is replaced by event emitters that keep
 * the handlers the window installs. Each test builds a window, then plays the browser's part by
 * emitting events or calling those handlers, and looks at what comes back. Together they cover who
 * gets the bridge, where the page may go, what it may use, and which failed loads count as
 * failures.
 */
import { EventEmitter } from 'node:events';
import { shell } from 'electron';
import { expect, test, vi } from 'vitest';
import { Channel } from './channels';
import { ElectronWindow } from './window';

// The package itself must never be loaded here: it would fetch its program.
vi.mock('electron', () => ({
  shell: { openExternal: vi.fn<() => Promise<void>>(async () => {}) },
  BrowserWindow: class extends EventEmitter {
    /**
     * Created with each window, not with the mock: vitest runs the factory ahead of this module's
     * own code, when FakeContents isn't defined yet.
     */
    readonly webContents = new FakeContents();
    readonly isDestroyed = () => false;
    /**
     * Does nothing, but has to exist for the last test to spy on it.
     */
    loadURL(): void {}
  },
}));

type Decide = (isAllowed: boolean) => void;

/**
 * Stands in for a window's webContents. The setters store the handlers in open, check and request,
 * so these are filled only once an ElectronWindow has been built around it.
 */
class FakeContents extends EventEmitter {
  readonly ipc = new EventEmitter();
  address = '';
  open!: (details: { url: string }) => unknown;
  check!: (contents: null, permission: string, origin: string) => boolean;
  request!: (contents: null, permission: string, decide: Decide, details: object) => void;
  readonly getURL = () => this.address;
  readonly setWindowOpenHandler = (handler: this['open']) => (this.open = handler);
  readonly session = {
    setPermissionCheckHandler: (handler: this['check']) => (this.check = handler),
    setPermissionRequestHandler: (handler: this['request']) => (this.request = handler),
  };
}

const origin = 'https://class.example';

function open() {
  const window = new ElectronWindow({ width: 1, height: 1, origin, bridgeScript: 'the script' });
  return { window, contents: window.native.webContents as unknown as FakeContents };
}

test.each([
  ['the top page', { origin, parent: null }, true],
  ['a frame in it', { origin, parent: {} }, false],
  ['another origin', { origin: `${origin}:8443`, parent: null }, false],
  ['a page that is gone', null, false],
])('bridge script and line, for %s', (_, senderFrame, isOwn) => {
  const { window, contents } = open();
  const heard: string[] = [];
  window.on('message', (text) => heard.push(text));
  const event = { senderFrame, returnValue: undefined };
  contents.ipc.emit(Channel.bridge, event);
  // The same event serves both channels, so one row shows that the script and the message line
  // follow one rule.
  contents.ipc.emit(Channel.message, event, 'close');
  // A question without any answer would block the page for ever.
  expect([event.returnValue, heard]).toEqual(isOwn ? ['the script', ['close']] : [null, []]);
});

test.each([
  [`${origin}/room`, true],
  [`${origin}.evil.example/`, false],
  ['file:///etc/passwd', false],
])('the window and the devices, for %s', (url, isAllowed) => {
  const { contents } = open();
  const answers = [contents.check(null, 'media', url)];
  // The fake calls back synchronously, so the answer is in the list before the loop adds its own.
  contents.request(null, 'display-capture', (answer) => answers.push(answer), { requestingUrl: url });
  for (const name of ['will-navigate', 'will-redirect']) {
    const preventDefault = vi.fn<() => void>();
    contents.emit(name, { url, isMainFrame: true, preventDefault });
    // True when the navigation was let through, that is, when nothing called preventDefault.
    answers.push(!preventDefault.mock.calls.length);
  }
  expect(answers).toEqual([isAllowed, isAllowed, isAllowed, isAllowed]);
});

test('a page starts no program but the browser, and opens no window', () => {
  const { contents } = open();
  for (const url of ['file:///bin/sh', 'ssh://host', 'https://help.example/'])
    expect(contents.open({ url })).toEqual({ action: 'deny' });
  // The whole list of calls is compared, so the file and ssh addresses must not have reached the
  // system.
  expect(vi.mocked(shell).openExternal.mock.calls).toEqual([['https://help.example/']]);
  // Refused even for the window's own origin, because the permission isn't on the list.
  expect(contents.check(null, 'openExternal', origin)).toBe(false);
});

// The address is what the page reports after the failed load. An aborted load counts as open only
// if that address is of the window's origin; an empty one isn't.
test.each([
  ['goes on to another', 'ERR_ABORTED', `${origin}/`, 'open'],
  ['is redirected to another origin', 'ERR_ABORTED', '', 'failed'],
  ['has no server', 'ERR_CONNECTION_REFUSED', `${origin}/`, 'failed'],
])('a start page that %s', async (_, code, address, outcome) => {
  const { window, contents } = open();
  contents.address = address;
  vi.spyOn(window.native, 'loadURL').mockRejectedValue(Object.assign(new Error(code), { code }));
  const loading = window.load(origin).then(() => 'open');
  expect(await loading.catch(() => 'failed')).toBe(outcome);
});
