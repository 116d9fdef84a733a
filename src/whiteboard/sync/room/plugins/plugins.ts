import type { Plugin, PluginRegistry } from '../../../display/index';

/** The kinds of plugins that an application puts on its boards. */
export class PluginsImplement implements PluginRegistry {
  private readonly contexts = new Map<string, Record<string, unknown>>();

  constructor(private readonly classes: Readonly<Record<string, Plugin>>) {}

  findPlugin(kind: string): Plugin | undefined {
    return Object.hasOwn(this.classes, kind) ? this.classes[kind] : undefined;
  }

  /** What the application tells all plugins of a kind. */
  setPluginContext(kind: string, context: Record<string, unknown>): void {
    this.contexts.set(kind, context);
  }

  getPluginContext(kind: string): Record<string, unknown> | undefined {
    return this.contexts.get(kind);
  }
}

export const createPlugins = (classes: Record<string, Plugin> = {}): PluginsImplement =>
  new PluginsImplement(Object.freeze({ ...classes }));
