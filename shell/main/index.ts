/*
 * Runs the classroom's window on whatever runtime it is given. After the runtime is ready, start()
 * makes the window, connects its events and loads the start address. From then on the page's
 * requests arrive as JSON text, are answered from one table and go back the same way, while
 * notices such as the log paths are pushed without being asked for. Features that a runtime may
 * lack are optional calls and are skipped.
 */
import { execFile } from 'node:child_process';
import { type LogPaths, logPathsIn } from '../log-paths';
import type { Notice, Requests } from '../messages';
import { CpuMeter } from './cpu-meter';
import { LogFiles } from './log-files';
import { buildMenu } from './menu';
import { answer } from './requests';
import type { ShellRuntime, ShellWindow } from './runtime';
import type { ShellSettings } from './settings';

const WINDOW_SIZE = { width: 1035, height: 720 };
const DEV_TOOLS_KEYS = 'Control+Shift+X';
const PRIVACY_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture';

const tell = (window: ShellWindow, channel: Notice['channel'], ...payload: string[]): void =>
  window.send(JSON.stringify({ channel, payload } satisfies Notice));

/** The desktop program: one classroom window, and the few things that its page can't do for itself. */
export class MainProcess {
  /**
   * Undefined from the closing of the window until the next is made; activate() goes by this.
   */
  private mainWindow?: ShellWindow;
  private readonly paths: LogPaths;
  /**
   * One meter for the whole program, as each measurement counts from the one before.
   */
  private readonly cpu = new CpuMeter();

  constructor(
    private readonly runtime: ShellRuntime,
    private readonly settings: ShellSettings,
    private readonly bridgeScript: string,
  ) {
    this.paths = logPathsIn(runtime.logsDirectory, runtime.platform);
  }

  /** Resolves when the window shows the start address. */
  async start(): Promise<void> {
    const { runtime } = this;
    runtime.on('all-closed', () => runtime.quit());
    await runtime.ready();
    runtime.on('activate', () => void this.activate().catch(console.error));
    // Does nothing when no window has the focus.
    runtime.registerShortcut?.(DEV_TOOLS_KEYS, () => runtime.focusedWindow()?.openDevTools?.());
    await this.createWindow();
  }

  private get isMac(): boolean {
    return this.runtime.platform === 'darwin';
  }

  private async activate(): Promise<void> {
    console.log('main process activate');
    if (!this.mainWindow) await this.createWindow();
    this.mainWindow?.show();
  }

  private async createWindow(): Promise<void> {
    const { runtime, bridgeScript, settings } = this;
    this.reportCrashes();
    // The runtime gets only the origin, without path or query. An address that isn't a URL throws
    // here, before there is a window.
    const { origin } = new URL(settings.startAddress);
    const window = await runtime.createWindow({ ...WINDOW_SIZE, origin, bridgeScript });
    this.mainWindow = window;
    // The listeners from here on are attached before load(), or the events of the first load could
    // be missed.
    window.once('closed', () => (this.mainWindow = undefined));
    window.once('ready-to-show', () => window.show());
    this.tellLogPaths(window);
    this.serve(window);
    this.installMenu(window);
    await window.center();
    await window.load(settings.startAddress);
  }

  private reportCrashes(): void {
    const { crashReportAddress: submitURL, companyName } = this.settings;
    // Without an address no crash reporter is started.
    if (!submitURL) return;
    const product = { productName: 'Scholaro-demo', companyName, extra: { version: '6.0.0' } };
    this.runtime.startCrashReports?.({ ...product, submitURL, uploadToServer: true });
  }

  private tellLogPaths(window: ShellWindow): void {
    const { engine, archive, videoSource, videoSourceAddon } = this.paths;
    // A reloaded page has lost what it was told, so "appPath" is sent after each load.
    // "initialize" goes out once per window, and after "appPath", since listeners run in the order
    // they were added.
    window.on('loaded', () => tell(window, 'appPath', this.runtime.logsDirectory, videoSource));
    window.once('loaded', () => tell(window, 'initialize', engine, archive, videoSource, videoSourceAddon));
  }

  private serve(window: ShellWindow): void {
    const logs = new LogFiles(this.paths);
    const requests: Requests = {
      close: () => this.closeFocused(),
      appendLog: (log, text) => logs.append(log, text),
      // The reply travels as JSON text, which can't carry raw bytes.
      zipLogs: async () => logs.zip().toString('base64'),
      listSources: () => this.runtime.listSources(),
      cpuUsage: () => this.cpu.measure(),
      openPrivacySettings: () => this.openPrivacySettings(),
    };
    window.on('message', async (text) => {
      const reply = await answer(text, requests);
      // Not every message gets a reply; without one, nothing is sent.
      if (reply) window.send(JSON.stringify(reply));
    });
  }

  private closeFocused(): void {
    // Without a focused window the main one is meant. Closing the main window ends the program,
    // while any other window just closes.
    const window = this.runtime.focusedWindow() ?? this.mainWindow;
    if (window === this.mainWindow) this.runtime.quit();
    else window?.close();
  }

  private openPrivacySettings(): void {
    // Does nothing on other systems. A failure is only printed, and the page isn't told.
    if (this.isMac) execFile('/usr/bin/open', [PRIVACY_PANE], (error) => error && console.error(error));
  }

  /** Other systems than these two get none. */
  private installMenu(window: ShellWindow): void {
    const { runtime, isMac, paths, settings } = this;
    if (!isMac && runtime.platform !== 'win32') return;
    const menu = buildMenu({
      appName: runtime.appName,
      isMac,
      // The menu only notifies the page, with the paths of the log and its archive.
      exportLog: () => tell(window, 'export-log', paths.engine, paths.archive),
      showWebsite: () => runtime.openExternal?.(settings.website),
    });
    // On macOS the menu belongs to the application, on Windows to the window.
    window.installMenu?.(menu, isMac ? 'application' : 'window');
  }
}
