import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { redact } from '../../base/redact';
import { OrvanaEduEvent } from '../../services/enums';
import type { Launcher } from '../../stores';

export const AppControllerState = {
  Created: 'created',
  Initialized: 'initialized',
  Destroyed: 'destroyed',
} as const;
type AppControllerState = (typeof AppControllerState)[keyof typeof AppControllerState];

export type Listener = (event: OrvanaEduEvent) => void;

/** Ms between two looks whether the element is still in the document. One that the page moves misses one at most. */
const LOOK_MS = 5000;

/** What a launch hands to the host page. */
export class ClassroomHandle {
  constructor(readonly controller: AppController) {}

  async destroy(): Promise<void> {
    await this.controller.destroy();
  }

  /** Before the token of the launch ends. Rejects when the services refuse the new one. */
  async renewToken(rtmToken: string): Promise<void> {
    await this.controller.renewToken(rtmToken);
  }
}

/**
 * Draws the tree before it returns. React reports the failure of a first drawing to its root instead of
 * throwing it, so it is caught there.
 */
function mount(tree: ReactNode, dom: HTMLElement, onBreakdown: (error: unknown) => void): Root {
  const failures: unknown[] = [];
  let isMounting = true;
  const root = createRoot(dom, {
    onUncaughtError: (error) => {
      if (isMounting) failures.push(error);
      else onBreakdown(error);
    },
  });
  flushSync(() => root.render(tree));
  isMounting = false;
  if (failures.length === 0) return root;
  root.unmount();
  throw failures[0];
}

/** Owns the classroom of one launch: created -> initialized -> destroyed. */
export class AppController implements Launcher {
  readonly room = new ClassroomHandle(this);
  dom?: HTMLElement;
  callback?: Listener;
  private _storeDestroy?: () => Promise<void>;
  private renewal?: (rtmToken: string) => Promise<void>;
  private _state: AppControllerState = AppControllerState.Created;
  private _lock = false;
  private root?: Root;
  private ending?: Promise<void>;
  private watch?: ReturnType<typeof setInterval>;

  get state(): AppControllerState {
    return this._state;
  }

  get lock(): boolean {
    return this._lock;
  }

  get isInitialized(): boolean {
    return this._state === AppControllerState.Initialized;
  }

  /** A launch is under way, or a classroom is on the page. */
  get hasCalled(): boolean {
    return this._lock || this.isInitialized;
  }

  /** Returns the release. */
  acquireLock(): () => void {
    this._lock = true;
    return () => {
      this._lock = false;
    };
  }

  getClassRoom(): ClassroomHandle {
    return this.room;
  }

  create(tree: ReactNode, dom: HTMLElement, callback: Listener): void {
    this.dom = dom;
    this.callback = callback;
    try {
      this.root = mount(tree, dom, (error) => this.breakDown(error));
    } catch (error) {
      this.abandonStores();
      throw error;
    }
    this._state = AppControllerState.Initialized;
    this.watchElement(dom);
    this.tell(OrvanaEduEvent.ready);
  }

  /** The root store calls it while `create` draws the tree. */
  bindStoreDestroy(destroy: () => Promise<void>): void {
    this._storeDestroy = destroy;
  }

  /** As above. */
  bindTokenRenewal(renew: (rtmToken: string) => Promise<void>): void {
    this.renewal = renew;
  }

  async renewToken(rtmToken: string): Promise<void> {
    if (!this.isInitialized) throw new Error('there is no classroom to renew the token of');
    await this.renewal?.(rtmToken);
  }

  /**
   * Ends the classroom once, whoever calls and how often. When its stores can't be released it stays as it is,
   * the call rejects, and the next one tries again.
   */
  async destroy(): Promise<void> {
    if (this._state === AppControllerState.Created) return;
    this.ending ??= this.end();
    try {
      await this.ending;
    } catch (error) {
      this.ending = undefined;
      throw error;
    }
  }

  private async end(): Promise<void> {
    await this._storeDestroy?.();
    clearInterval(this.watch);
    this.root?.unmount();
    this.root = undefined;
    this._state = AppControllerState.Destroyed;
    this.tell(OrvanaEduEvent.destroyed);
  }

  /** What was made for screens that never came. */
  private abandonStores(): void {
    this._storeDestroy?.().catch((error: unknown) =>
      console.error('the stores could not be left', redact(error)),
    );
    this._storeDestroy = undefined;
  }

  /** React has taken the screens away: camera and microphone must not go on behind an empty page. */
  private breakDown(error: unknown): void {
    console.error('the classroom broke down', redact(error));
    this.leave();
  }

  /** A page may drop the element without a word, and its user would go on sending. */
  private watchElement(dom: HTMLElement): void {
    let wasThere = true;
    this.watch = setInterval(() => {
      if (!dom.isConnected && !wasThere) this.leave();
      wasThere = dom.isConnected;
    }, LOOK_MS);
  }

  private leave(): void {
    this.destroy().catch((error: unknown) => console.error('the classroom could not be left', redact(error)));
  }

  /** A host's listener that throws must not leave a classroom without its handle. */
  private tell(event: OrvanaEduEvent): void {
    try {
      this.callback?.(event);
    } catch (error) {
      console.error('the listener of the host page failed', redact(error));
    }
  }
}

/** Reached through the global object as well. */
export const controllerRegistry = {
  /** Of the class that is there, else of the next or the last one. */
  appController: new AppController(),
  /** For a launch. Who still holds the class before it must not end this one. */
  controllerForLaunch(): AppController {
    if (this.appController.state === AppControllerState.Destroyed) this.appController = new AppController();
    return this.appController;
  },
  getAppClassRoom(): ClassroomHandle {
    return this.appController.getClassRoom();
  },
};
