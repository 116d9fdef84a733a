import { compareStructural, reaction } from 'mobx';
import { CallbacksImplement } from '../../../display/index';
import type { ApplianceManager } from '../../model/index';
import { handOut } from '../displayer/live-view';

export type Attributes = Record<string, unknown>;

/** What an invisible plugin uses of the room or player it belongs to. */
export interface PluginDisplayer {
  readonly applianceManager: ApplianceManager;
  readonly useObservableState: boolean;
}

export interface InvisiblePluginContext {
  displayer: PluginDisplayer;
  kind: string;
}

interface InvisiblePluginCallbacks {
  onAttributesUpdate: [attributes: Attributes];
  onDestroy: [];
}

/** A class that an application derives from `InvisiblePlugin`. */
export interface InvisiblePluginClass {
  readonly kind: string;
  new (context: InvisiblePluginContext): InvisiblePlugin;
  onCreate?(instance: InvisiblePlugin): void;
  onDestroy?(instance: InvisiblePlugin): void;
}

/** One record of attributes that a room shares, and an object on each member that watches it. */
export class InvisiblePlugin {
  readonly kind: string;
  readonly displayer: PluginDisplayer;
  readonly callbacks = new CallbacksImplement<InvisiblePluginCallbacks>();
  /** Off while this very member changes something. */
  private isTelling = true;
  private readonly stopWatching: () => void;

  constructor({ displayer, kind }: InvisiblePluginContext) {
    this.displayer = displayer;
    this.kind = kind;
    const { onAttributesUpdate, onDestroy } = this as Partial<
      Record<keyof InvisiblePluginCallbacks, () => void>
    >;
    if (onAttributesUpdate) this.callbacks.on('onAttributesUpdate', onAttributesUpdate.bind(this));
    if (onDestroy) this.callbacks.on('onDestroy', onDestroy.bind(this));
    this.stopWatching = reaction(
      () => this.model.getAttributesWithInvisiblePlugin(kind),
      (shared) => {
        if (shared && this.isTelling)
          this.callbacks.dispatch('onAttributesUpdate', (listener) => listener(this.attributes));
      },
      // The model keeps the attributes of all kinds together: most changes are another kind's.
      { equals: compareStructural },
    );
  }

  get attributes(): Attributes {
    const read = () => this.model.getAttributesWithInvisiblePlugin(this.kind) ?? {};
    return handOut(read, this.displayer.useObservableState);
  }

  setAttributes(partial: Attributes): void {
    this.silently(() => this.model.updateAttributesInvisiblePlugin(this.kind, partial));
  }

  /** On every member. */
  destroy(): void {
    this.silently(() => this.model.removeInvisiblePlugin(this.kind));
  }

  /** For the registry only. */
  _dispose(notify: boolean): void {
    this.stopWatching();
    if (notify && this.isTelling) this.callbacks.dispatch('onDestroy', (listener) => listener());
  }

  private get model(): ApplianceManager {
    return this.displayer.applianceManager;
  }

  private silently(change: () => void): void {
    this.isTelling = false;
    try {
      change();
    } finally {
      queueMicrotask(() => (this.isTelling = true));
    }
  }
}
