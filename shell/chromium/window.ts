import { randomUUID } from 'node:crypto';
import { Emitter } from '../../src/base/emitter';
import { hasOrigin } from '../main/origin';
import type { ShellWindow, WindowEvents, WindowOptions } from '../main/runtime';
import type { DevToolsPipe } from './devtools-pipe';

const BINDING = 'postToShell';

interface ScriptContext {
  id: number;
  uniqueId: string;
  origin: string;
  auxData?: { frameId?: string; isDefault?: boolean };
}

/** For what the page has gone away from, or the window was closed on: nobody is left to tell. */
const ignore = (): void => {};

/** The browser's one page, steered through its DevTools session. */
export class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  /** The top page, while it is of the window's origin. Nothing else is heard or spoken to. */
  private ownPage?: ScriptContext;
  /** Of the page's event that carries the main process's messages. */
  private readonly eventName = randomUUID();

  constructor(
    private readonly pipe: DevToolsPipe,
    /** The id of a page is also that of its top frame. */
    private readonly ids: { targetId: string; sessionId: string },
    private readonly options: WindowOptions,
  ) {
    super();
  }

  /** Before the first load. */
  async prepare(): Promise<void> {
    this.followPage();
    this.keepToOrigin();
    const permissions = ['audioCapture', 'videoCapture'];
    await Promise.all([
      this.pipe.call('Browser.grantPermissions', { origin: this.options.origin, permissions }),
      this.call('Page.enable'),
      this.call('Runtime.enable'),
      this.call('Runtime.addBinding', { name: BINDING }),
      this.call('Page.addScriptToEvaluateOnNewDocument', { source: this.startScript() }),
      this.call('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    ]);
  }

  async center(): Promise<void> {
    const { width, height } = this.options;
    const expression = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
    type Area = { result: { value: [number, number, number, number] } };
    const { result } = await this.call<Area>('Runtime.evaluate', { expression, returnByValue: true });
    const [x, y, across, down] = result.value;
    const middle = (room: number) => Math.max(0, Math.round(room / 2));
    const bounds = { left: x + middle(across - width), top: y + middle(down - height), width, height };
    const { windowId } = await this.call<{ windowId: number }>('Browser.getWindowForTarget');
    await this.call('Browser.setWindowBounds', { windowId, bounds });
  }

  async load(url: string): Promise<void> {
    // "Back" would lead to the empty page that the window began with.
    this.once('loaded', () => void this.call('Page.resetNavigationHistory').catch(ignore));
    const { errorText } = await this.call<{ errorText?: string }>('Page.navigate', { url });
    if (errorText) throw new Error(`${errorText} at ${this.options.origin}`);
    this.emit('ready-to-show');
  }

  show(): void {
    this.call('Page.bringToFront').catch(ignore);
  }

  send(text: string): void {
    if (!this.ownPage) return;
    const expression = `dispatchEvent(new CustomEvent('${this.eventName}', { detail: ${JSON.stringify(text)} }))`;
    this.call('Runtime.evaluate', { expression, uniqueContextId: this.ownPage.uniqueId }).catch(ignore);
  }

  close(): void {
    this.call('Page.close').catch(ignore);
  }

  /** The browser runs this in every frame, and gives each the binding: the others lose it at once. */
  private startScript(): string {
    const { origin, bridgeScript } = this.options;
    return `{
      const post = globalThis.${BINDING};
      delete globalThis.${BINDING};
      if (window === top && origin === ${JSON.stringify(origin)}) {
        const listen = (listener) => addEventListener('${this.eventName}', ({ detail }) => listener(detail));
        globalThis.shellPort = { platform: '${process.platform}', post, listen };
        ${bridgeScript}
      }
    }`;
  }

  private followPage(): void {
    this.listen<{ context: ScriptContext }>('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {};
      if (frameId !== this.ids.targetId || !isDefault) return;
      this.ownPage = context.origin === this.options.origin ? context : undefined;
    });
    this.listen<{ payload: string; executionContextId: number }>('Runtime.bindingCalled', (call) => {
      if (call.executionContextId === this.ownPage?.id) this.emit('message', call.payload);
    });
    this.listen('Page.loadEventFired', () => this.ownPage && this.emit('loaded'));
  }

  /** A load that is aborted leaves the page as it is. Each step of a redirect comes here too. */
  private keepToOrigin(): void {
    type Paused = { requestId: string; frameId: string; request: { url: string } };
    this.listen<Paused>('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const isRefused = frameId === this.ids.targetId && !hasOrigin(request.url, this.options.origin);
      if (isRefused) this.call('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(ignore);
      else this.call('Fetch.continueRequest', { requestId }).catch(ignore);
    });
  }

  private call<T = void>(method: string, params?: object): Promise<T> {
    return this.pipe.call<T>(method, params, this.ids.sessionId);
  }

  private listen<T>(method: string, listener: (params: T) => void): void {
    this.pipe.on(method, listener, this.ids.sessionId);
  }
}
