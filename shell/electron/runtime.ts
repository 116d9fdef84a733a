import { app, crashReporter, desktopCapturer, globalShortcut } from 'electron';
import type { CrashReports, ShellRuntime, ShellWindow, WindowOptions } from '../main/runtime';
import type { CaptureSource } from '../messages';
import { ElectronWindow, openInBrowser } from './window';

/** Pixels; twice what the picker shows, for sharp screens. */
const THUMBNAIL = { width: 400, height: 250 };

export class ElectronRuntime implements ShellRuntime {
  readonly appName = app.name;
  readonly platform = process.platform;
  readonly logsDirectory = app.getPath('logs');
  readonly openExternal = openInBrowser;
  private readonly windows = new Set<ElectronWindow>();

  ready(): Promise<void> {
    return app.whenReady();
  }

  on(event: 'all-closed' | 'activate', listener: () => void): void {
    if (event === 'activate') app.on('activate', listener);
    else app.on('window-all-closed', listener);
  }

  async createWindow(options: WindowOptions): Promise<ShellWindow> {
    const window = new ElectronWindow(options);
    this.windows.add(window);
    window.once('closed', () => this.windows.delete(window));
    return window;
  }

  focusedWindow(): ShellWindow | undefined {
    return [...this.windows].find(({ native }) => native.isFocused());
  }

  /** A minimised window has no picture and can't be shared. Where nothing has one, the system forbids it. */
  async listSources(): Promise<CaptureSource[]> {
    const all = await desktopCapturer.getSources({ types: ['screen', 'window'], thumbnailSize: THUMBNAIL });
    const visible = all.filter(({ thumbnail }) => !thumbnail.isEmpty());
    return (visible.length ? visible : all).map(({ id, name, thumbnail }) => ({
      id,
      name,
      kind: id.startsWith('screen:') ? 'screen' : 'window',
      image: thumbnail.isEmpty() ? '' : thumbnail.toPNG().toString('base64'),
    }));
  }

  registerShortcut(keys: string, action: () => void): void {
    globalShortcut.register(keys, action);
  }

  /** Electron's own `extra` goes with crashes of the main process only, not with those of the page. */
  startCrashReports({ companyName, extra, ...options }: CrashReports): void {
    crashReporter.start({ ...options, globalExtra: { ...extra, _companyName: companyName } });
  }

  quit(): void {
    app.quit();
  }
}
