/*
 * Wraps one Electron BrowserWindow and keeps its page to a single origin. The constructor installs
 * all handlers before a caller can load anything, because the preload script asks for the bridge
 * as soon as a page starts. Text from the page comes in over the IPC channel and goes out as a
 * message event, while send takes the other direction. Navigation, new windows and permissions are
 * decided here by the page's or the request's address.
 */
import { BrowserWindow, type IpcMainEvent, Menu, type Session, shell } from 'electron';
import { Emitter } from '../../src/base/emitter';
import { builtFile } from '../main/built-files';
import type { MenuItem } from '../main/menu';
import { hasOrigin } from '../main/origin';
import type { ShellWindow, WindowEvents, WindowOptions } from '../main/runtime';
import { Channel } from './channels';

/**
 * Electron's own type for a handler's second argument, so a misspelt name in the list below fails
 * to compile.
 */
type Permission = Parameters<NonNullable<Parameters<Session['setPermissionRequestHandler']>[0]>>[1];

const PERMISSIONS: Permission[] = [
  'media',
  'display-capture',
  'speaker-selection',
  'fullscreen',
  'clipboard-sanitized-write',
  // A page from afar may have its services in the school's network, or on this machine.
  'local-network-access',
  'local-network',
  'loopback-network',
];

/** Other kinds of address would start whatever program the system has for them. */
export function openInBrowser(address: string): void {
  // A failure to open is only logged, as the page that asked gets no answer.
  if (/^https?:\/\//.test(address)) shell.openExternal(address).catch(console.error);
}

export class ElectronWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly native: BrowserWindow;

  constructor(private readonly options: WindowOptions) {
    super();
    this.native = new BrowserWindow({
      width: options.width,
      height: options.height,
      show: false,
      webPreferences: {
        preload: builtFile('preload.cjs'),
        autoplayPolicy: 'no-user-gesture-required',
        // A teacher who shares another window has this one behind it.
        backgroundThrottling: false,
        contextIsolation: true,
        nodeIntegration: false,
        sandbox: true,
      },
    });
    this.native.once('ready-to-show', () => this.emit('ready-to-show'));
    this.native.once('closed', () => this.emit('closed'));
    // Unlike the two above, this is passed on after every finished load, so also after a reload.
    this.native.webContents.on('did-finish-load', () => this.emit('loaded'));
    this.listenToPage();
    this.keepToOrigin();
    this.grantDevices();
  }

  center(): void {
    this.native.center();
  }

  /** Electron calls it a failure also when the page goes on to another, or is reloaded or closed meanwhile. */
  async load(address: string): Promise<void> {
    const { native, options } = this;
    try {
      await native.loadURL(address);
    } catch (error) {
      // Comes before the address is read, since a destroyed window can't be asked for it. A load
      // cut short by closing thus resolves quietly.
      if (native.isDestroyed()) return;
      const isAborted = (error as { code?: string }).code === 'ERR_ABORTED';
      // Example: a start page that moves on within its origin aborts the first load, but getURL
      // gives an address of that origin, so load resolves. If keepToOrigin stopped a redirect
      // elsewhere, the address isn't of the origin and the error goes to the caller.
      if (!isAborted || !hasOrigin(native.webContents.getURL(), options.origin)) throw error;
    }
  }

  show(): void {
    this.native.show();
  }

  send(text: string): void {
    // Text for a window that is gone is dropped, as Electron would throw.
    if (!this.native.isDestroyed()) this.native.webContents.send(Channel.message, text);
  }

  close(): void {
    this.native.close();
  }

  installMenu(items: MenuItem[], owner: 'application' | 'window'): void {
    const menu = Menu.buildFromTemplate(items);
    if (owner === 'window') return this.native.setMenu(menu);
    // Keeps the window out of the list of windows that macOS puts into the application's menu.
    this.native.excludedFromShownWindowsMenu = true;
    Menu.setApplicationMenu(menu);
  }

  openDevTools(): void {
    this.native.webContents.openDevTools();
  }

  private listenToPage(): void {
    const { origin, bridgeScript } = this.options;
    const { ipc } = this.native.webContents;
    // A frame that is gone is null: its origin compares as undefined and the answer is no. Frames
    // inside the page fail by having a parent, even when they share its origin.
    const isOwnPage = ({ senderFrame: frame }: IpcMainEvent) => frame?.origin === origin && !frame.parent;
    // The preload script waits in sendSync until returnValue is set, so a refused frame is
    // answered with null too.
    ipc.on(Channel.bridge, (event) => (event.returnValue = isOwnPage(event) ? bridgeScript : null));
    ipc.on(Channel.message, (event, text: unknown) => {
      if (isOwnPage(event) && typeof text === 'string') this.emit('message', text);
    });
  }

  private keepToOrigin(): void {
    const { webContents } = this.native;
    const refuseOthers = (event: { url: string; isMainFrame: boolean; preventDefault(): void }) => {
      // Frames within the page may load other origins; they get neither the bridge nor the message
      // line.
      if (event.isMainFrame && !hasOrigin(event.url, this.options.origin)) event.preventDefault();
    };
    webContents.on('will-navigate', refuseOthers);
    // A load that the shell starts doesn't raise will-navigate, so its redirects are caught only
    // here.
    webContents.on('will-redirect', refuseOthers);
    webContents.setWindowOpenHandler(({ url }) => {
      openInBrowser(url);
      return { action: 'deny' };
    });
  }

  /** Unless it is told otherwise, Electron allows every page everything. */
  private grantDevices(): void {
    const { session } = this.native.webContents;
    const isAllowed = (permission: Permission, address: string) =>
      PERMISSIONS.includes(permission) && hasOrigin(address, this.options.origin);
    session.setPermissionCheckHandler((_contents, permission, origin) => isAllowed(permission, origin));
    // Pages can query a permission or ask for it, and Electron has a handler for each; both use
    // the same rule so that the answers agree.
    session.setPermissionRequestHandler((_contents, permission, decide, { requestingUrl }) =>
      decide(isAllowed(permission, requestingUrl)),
    );
  }
}
