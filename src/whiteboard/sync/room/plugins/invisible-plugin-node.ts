/*
 * Keeps the instances of invisible plugins in step with the kinds the model holds. While
 * `isWatching` is on, a mobx reaction on the kinds calls `refreshPlugin` for each registered
 * class, which makes or removes its instance. `create` doesn't construct anything itself: it puts
 * the kind into the model and waits until the instance appears, so it stays pending while nothing
 * refreshes.
 */
import { reaction, untracked } from 'mobx';
import type { LogWriter } from '../../../primitives';
import type { Attributes, InvisiblePlugin, InvisiblePluginClass, PluginDisplayer } from './invisible-plugin';

type Creator = (instance: InvisiblePlugin) => void;

/** The invisible plugins of one displayer: there is an instance while the model holds its kind. */
export class InvisiblePluginNode {
  readonly plugins = new Map<string, InvisiblePlugin>();
  private readonly classes: Readonly<Record<string, InvisiblePluginClass>>;
  /**
   * Callers waiting for a kind, in the order they came; `appear` serves and removes them.
   */
  private readonly paddingCreators = new Map<string, Creator[]>();
  private stopWatching: (() => void) | undefined;

  constructor(
    private readonly displayer: PluginDisplayer,
    private readonly logger: LogWriter,
    classes: readonly InvisiblePluginClass[],
  ) {
    this.classes = InvisiblePluginNode.createPluginClasses(classes);
  }

  static createPluginClasses(
    classes: readonly InvisiblePluginClass[],
  ): Readonly<Record<string, InvisiblePluginClass>> {
    const byKind = new Map<string, InvisiblePluginClass>();
    for (const pluginClass of classes) {
      const { kind } = pluginClass;
      if (byKind.has(kind)) throw new Error(`duplicated kind from invisible plugin ${JSON.stringify(kind)}`);
      byKind.set(kind, pluginClass);
    }
    return Object.freeze(Object.fromEntries(byKind));
  }

  get isWatching(): boolean {
    return this.stopWatching !== undefined;
  }
  set isWatching(isWatching: boolean) {
    // Setting the same value again must not start a second reaction.
    if (isWatching === this.isWatching) return;
    this.stopWatching?.();
    this.stopWatching = isWatching ? this.watch() : undefined;
  }

  get(kind: string): InvisiblePlugin | null {
    return this.plugins.get(kind) ?? null;
  }

  /**
   * Can be called again for a kind that is already there: no second instance is made, but waiting
   * callers are served.
   */
  refreshPlugin(pluginClass: InvisiblePluginClass): void {
    const { kind } = pluginClass;
    if (this.displayer.applianceManager.hasInvisibilePluginKind(kind)) this.appear(pluginClass);
    else this.disappear(pluginClass);
  }

  addPaddingCreator(kind: string, creator: Creator): void {
    this.paddingCreators.set(kind, [...(this.paddingCreators.get(kind) ?? []), creator]);
  }

  /** Resolves with the one instance of the kind, whoever made it. */
  async create(pluginClass: InvisiblePluginClass, attributes: Attributes): Promise<InvisiblePlugin> {
    const { kind } = pluginClass;
    // Compares the class itself, so a different class with a registered kind is refused too.
    if (this.classes[kind] !== pluginClass)
      throw new Error(`invisible plugin ${JSON.stringify(kind)} is not registered`);
    const existing = this.get(kind);
    if (existing) return existing;
    // Queued before the kind is put, since the put can run the reaction at once and `appear`
    // serves only those already waiting. Queued later, this promise could stay pending.
    const created = new Promise<InvisiblePlugin>((resolve) => this.addPaddingCreator(kind, resolve));
    const { applianceManager } = this.displayer;
    // When the model holds the kind already, `attributes` go unused and the caller gets the
    // instance made for what is there.
    if (!applianceManager.hasInvisibilePluginKind(kind))
      applianceManager.putInvisiblePlugin(kind, attributes);
    return created;
  }

  dispose(): void {
    // Watching ends first, so no reaction makes new instances during the clearing. `onDestroy` is
    // not called here, unlike in `disappear`.
    this.isWatching = false;
    for (const plugin of this.plugins.values()) plugin._dispose(false);
    this.plugins.clear();
  }

  private watch(): () => void {
    // The kinds are joined because a new array would count as a change each time, while "a,b"
    // equals "a,b" and leaves the plugins alone.
    return reaction(
      () => [...this.displayer.applianceManager.getInvisiblePluginKinds()].join(),
      () =>
        untracked(() =>
          Object.values(this.classes).forEach((pluginClass) => this.refreshPlugin(pluginClass)),
        ),
      { fireImmediately: true },
    );
  }

  private appear(pluginClass: InvisiblePluginClass): void {
    const { kind } = pluginClass;
    let instance = this.plugins.get(kind);
    if (!instance) {
      const made = new pluginClass({ displayer: this.displayer, kind });
      instance = made;
      // Stored before `onCreate` runs, so the hook can find its instance through `get`, and a hook
      // that throws is logged without losing it.
      this.plugins.set(kind, made);
      this.orLog(() => pluginClass.onCreate?.(made));
    }
    const creators = this.paddingCreators.get(kind) ?? [];
    // Removed before the calls, so a creator that queues another one starts a new list.
    this.paddingCreators.delete(kind);
    for (const creator of creators) creator(instance);
  }

  private disappear(pluginClass: InvisiblePluginClass): void {
    const instance = this.plugins.get(pluginClass.kind);
    if (!instance) return;
    // Taken out first, so `get` gives null during the teardown. The two steps are guarded apart: a
    // failing `_dispose` doesn't keep `onDestroy` from running.
    this.plugins.delete(pluginClass.kind);
    this.orLog(() => instance._dispose(true));
    this.orLog(() => pluginClass.onDestroy?.(instance));
  }

  private orLog(work: () => void): void {
    try {
      work();
    } catch (error) {
      this.logger.error(error);
    }
  }
}
