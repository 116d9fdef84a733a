import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../../src/base/emitter';
import type { ShellRuntime, ShellWindow, WindowOptions } from '../main/runtime';
import { ASKED_SOURCES, type CaptureSource } from '../messages';
import { DevToolsPipe } from './devtools-pipe';
import screenPicture from './screen.png?inline';
import { ChromiumWindow } from './window';
import windowPicture from './window.png?inline';

/** Ms. A browser that is asked to end and doesn't is ended. */
const QUIT_PATIENCE = 5000;
/** Of what the browser prints, so many last characters say why it didn't start. */
const COMPLAINT_LENGTH = 400;

/** The window opens on the classroom's own ground, and loads the page once the bridge script is in place. */
const EMPTY_PAGE = `data:text/html,${encodeURIComponent('<title>Classroom</title><body bgcolor="#ebeef4">')}`;

const SWITCHES = [
  '--remote-debugging-pipe',
  '--autoplay-policy=no-user-gesture-required',
  // A teacher who shares another window has this one behind it.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  // A new profile would be welcomed, asked questions, and want the system's key ring.
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-features=Translate',
  '--password-store=basic',
  '--use-mock-keychain',
];

const pictureOf = (dataAddress: string): string => dataAddress.slice(dataAddress.indexOf(',') + 1);

interface ChromiumOptions {
  program: string;
  logsDirectory: string;
  /** More switches for the browser. */
  switches: string[];
}

/**
 * An installed browser in app mode: one window without tabs or address bar, in a profile that lasts as long
 * as the window. It has no menu, global shortcut or crash reports, and can't list other programs' windows.
 */
export class ChromiumRuntime
  extends Emitter<{ 'all-closed': []; activate: []; ended: [] }>
  implements ShellRuntime
{
  readonly appName = 'Classroom';
  readonly platform = process.platform;
  readonly logsDirectory: string;
  private browser?: ChildProcess;
  private pipe?: DevToolsPipe;
  private window?: ChromiumWindow;

  constructor(private readonly options: ChromiumOptions) {
    super();
    this.logsDirectory = options.logsDirectory;
  }

  /** The browser starts with its window. */
  async ready(): Promise<void> {}

  async createWindow(options: WindowOptions): Promise<ShellWindow> {
    const { pipe, targetId } = await this.launch(options);
    const attach = { targetId, flatten: true };
    const { sessionId } = await pipe.call<{ sessionId: string }>('Target.attachToTarget', attach);
    const window = new ChromiumWindow(pipe, { targetId, sessionId }, options);
    this.window = window;
    pipe.on<{ targetId: string }>('Target.targetDestroyed', (gone) => {
      if (gone.targetId !== targetId) return;
      window.emit('closed');
      this.emit('all-closed');
    });
    await window.prepare();
    return window;
  }

  /** What a link opens is an ordinary window of the browser, and none of the shell's. */
  focusedWindow(): ShellWindow | undefined {
    return this.window;
  }

  /** Only the browser's own dialog may show the windows: here the user says which kind it is to offer. */
  async listSources(): Promise<CaptureSource[]> {
    return [
      { id: ASKED_SOURCES.screen, kind: 'screen', name: 'Entire screen', image: pictureOf(screenPicture) },
      { id: ASKED_SOURCES.window, kind: 'window', name: 'A window …', image: pictureOf(windowPicture) },
    ];
  }

  quit(): void {
    // It may end before it answers.
    this.pipe?.call('Browser.close').catch(() => {});
    setTimeout(() => this.browser?.kill('SIGKILL'), QUIT_PATIENCE).unref();
  }

  /** Resolves when the browser has its page. The browser ends by itself when this process does. */
  private launch({ width, height }: WindowOptions): Promise<{ pipe: DevToolsPipe; targetId: string }> {
    const { program, switches } = this.options;
    const profile = mkdtempSync(path.join(tmpdir(), 'classroom-profile-'));
    const window = [`--app=${EMPTY_PAGE}`, `--window-size=${width},${height}`, `--user-data-dir=${profile}`];
    const browser = spawn(program, [...SWITCHES, ...window, ...switches], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    });
    const pipe = new DevToolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
    Object.assign(this, { browser, pipe });
    let complaint = '';
    browser.stderr!.on('data', (chunk) => (complaint = (complaint + String(chunk)).slice(-COMPLAINT_LENGTH)));
    return new Promise((resolve, reject) => {
      const end = (reason: string) => {
        reject(new Error(reason));
        // The browser's helpers may still write into the profile: the program has to end all the same.
        void rm(profile, { recursive: true, force: true, maxRetries: 5 })
          .catch(({ message }: Error) => console.warn(`The window's profile is left behind: ${message}`))
          .then(() => this.emit('ended'));
      };
      browser.once('error', ({ message }) => end(message));
      browser.once('exit', () => end(complaint.trim() || 'the browser has ended'));
      pipe.on<{ targetInfo: { type: string; targetId: string } }>(
        'Target.targetCreated',
        ({ targetInfo }) => {
          if (targetInfo.type === 'page') resolve({ pipe, targetId: targetInfo.targetId });
        },
      );
      // Its end says more than this failure would.
      pipe.call('Target.setDiscoverTargets', { discover: true }).catch(() => {});
    });
  }
}
