/*
 * Plugins are kept as ordinary components of a scene, with no list of their own here. Each lookup
 * filters the components of whatever `context.scene` gives at that moment, and `update` and
 * `remove` first go through that lookup, so a plugin on another page isn't found and they answer
 * false. The one state held here is the list of members who hold the pointer down.
 */
import { getAuthorId, Synced } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { PluginComponent, type PluginDescription } from '../components/plugin-component';
import { declare } from '../schema/declare';
import { merged } from './invisible-plugin-manager';

/** A description, or the attributes by themselves. Attributes that it doesn't name stay. */
export type PluginChange = PluginDescription | Record<string, unknown>;

const PLACEMENT = ['originX', 'originY', 'width', 'height', 'selectable', 'locked'];

/** The plugins that stand on the current scene. */
export class PluginManager extends Synced {
  declare context: AbstractApplianceManager;
  declare protected pressedMembers: readonly number[];

  constructor(context: AbstractApplianceManager) {
    super();
    this.context = context;
    this.pressedMembers = [];
  }

  /** Whether any member holds the pointer down. */
  get isPressed(): boolean {
    return this.pressedMembers.length > 0;
  }
  /** Speaks for the author alone. */
  set isPressed(isPressed: boolean) {
    const author = getAuthorId();
    // Without a change nothing is assigned. Together with the filter below, this keeps an id from
    // standing in the list twice.
    if (this.pressedMembers.includes(author) === isPressed) return;
    const others = this.pressedMembers.filter((id) => id !== author);
    this.pressedMembers = isPressed ? others.concat([author]) : others;
  }

  insert(kind: string, description: PluginDescription): PluginComponent {
    const plugin = new PluginComponent(this, kind, description);
    this.context.scene.addComponent(plugin);
    return plugin;
  }

  get(identifier: string): PluginComponent | undefined {
    return this.list().find((plugin) => plugin.identifier === identifier);
  }

  list(): PluginComponent[] {
    return this.context.scene.components.filter((component) => component instanceof PluginComponent);
  }

  /** False when there is no such plugin on the scene. */
  remove(identifier: string): boolean {
    const plugin = this.get(identifier);
    if (plugin) this.context.scene.removeComponent(plugin);
    return plugin !== undefined;
  }

  update(identifier: string, change: PluginChange): boolean {
    const plugin = this.get(identifier);
    if (plugin) this.updatePlugin(plugin, change);
    return plugin !== undefined;
  }

  private updatePlugin(plugin: PluginComponent, { attributes, ...rest }: PluginChange): void {
    const entries = Object.entries(rest);
    // A placement field given as undefined is dropped and the plugin keeps its value, whereas an
    // undefined attribute reaches `merged` and is removed.
    const placement = entries.filter(([key, value]) => PLACEMENT.includes(key) && value !== undefined);
    const bare = Object.fromEntries(entries.filter(([key]) => !PLACEMENT.includes(key)));
    Object.assign(plugin, Object.fromEntries(placement));
    // Named attributes win over bare ones: `{ width: 5, color: 'red', attributes: { color: 'blue'
    // } }` sets the width to 5 and the attribute `color` to 'blue'. Spreading missing `attributes`
    // adds nothing.
    plugin.attributes = merged(plugin.attributes, { ...bare, ...(attributes as object) });
  }
}

declare({ classId: 2, clazz: PluginManager });
