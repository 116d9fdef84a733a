import type { Emitter } from '../../src/base/emitter';
import type { CaptureSource } from '../messages';
import type { MenuItem } from './menu';

export interface WindowOptions {
  width: number;
  height: number;
  /**
   * The only origin that the window shows. Its top page alone gets the bridge script, is heard, and may
   * use camera, microphone and screen.
   */
  origin: string;
  /** The text of the script that runs before the page's own. */
  bridgeScript: string;
}

export interface WindowEvents {
  'ready-to-show': [];
  /** After every completed load. */
  loaded: [];
  message: [text: string];
  closed: [];
}

export interface ShellWindow extends Pick<Emitter<WindowEvents>, 'on' | 'once'> {
  center(): Promise<void> | void;
  load(address: string): Promise<void>;
  show(): void;
  send(text: string): void;
  close(): void;
  /** As the application's menu, or as this window's. */
  installMenu?(menu: MenuItem[], owner: 'application' | 'window'): void;
  openDevTools?(): void;
}

export interface CrashReports {
  productName: string;
  companyName: string;
  submitURL: string;
  uploadToServer: boolean;
  extra: Record<string, string>;
}

/** The program that the shell runs on. What is optional here, a runtime leaves out when it can't offer it. */
export interface ShellRuntime {
  readonly appName: string;
  readonly platform: string;
  readonly logsDirectory: string;
  ready(): Promise<void>;
  on(event: 'all-closed' | 'activate', listener: () => void): unknown;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  focusedWindow(): ShellWindow | undefined;
  listSources(): Promise<CaptureSource[]>;
  quit(): void;
  /** In the system's browser. */
  openExternal?(address: string): void;
  registerShortcut?(keys: string, action: () => void): void;
  startCrashReports?(options: CrashReports): void;
}
