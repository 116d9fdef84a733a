/*
 * Holds a plugin's box, flags and shared attributes as one more component of the board. The
 * constructor takes a description and fills in what it leaves out; a component revived from a
 * snapshot skips the constructor and gets its values through recover. Both ways end with a plugin
 * manager in place, which isPressed needs.
 */
import type { Rectangle } from '../../../primitives';
import type { PluginManager } from '../plugins/plugin-manager';
import { declare } from '../schema/declare';
import type { ComponentSnapshot } from './appliance-component';
import { Editable } from './editable';

export interface PluginDescription extends Partial<Rectangle> {
  attributes?: Record<string, unknown>;
  selectable?: boolean;
  locked?: boolean;
}

/** A plugin's place on the board, with the attributes that all members share. */
export class PluginComponent extends Editable {
  declare kind: string;
  declare attributes: Readonly<Record<string, unknown>>;
  declare protected manager: PluginManager;

  constructor(manager: PluginManager, kind: string, description: PluginDescription) {
    super(manager.context);
    this.manager = manager;
    this.kind = kind;
    this.hitTestingBoxMargin = 0;
    this.originX = description.originX ?? 0;
    this.originY = description.originY ?? 0;
    this.width = description.width ?? 0;
    this.height = description.height ?? 0;
    // `??` replaces just null and undefined, so an explicit `selectable: false` stays false.
    this.selectable = description.selectable ?? true;
    this.locked = description.locked ?? false;
    this.attributes = description.attributes ?? {};
  }

  /** Whether a pointer is down on the board: plugins then leave the pointer alone. */
  get isPressed(): boolean {
    return this.manager.isPressed;
  }

  override recover(snapshot: ComponentSnapshot, isCopy: boolean): void {
    super.recover(snapshot, isCopy);
    // reviveComponent runs no constructor, so the manager is fetched here; the context must be set
    // before recover is called.
    this.manager = this.context.getPluginManager();
  }
}

declare({ classId: 1, clazz: PluginComponent, superClass: Editable });
