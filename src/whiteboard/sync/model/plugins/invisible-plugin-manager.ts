import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';

type Attributes = Readonly<Record<string, unknown>>;

/** One record of attributes for each kind of invisible plugin. */
export class InvisiblePluginManager extends Synced {
  declare protected plugins: Readonly<Record<string, Attributes>>;

  constructor() {
    super();
    this.plugins = {};
  }

  getKinds(): string[] {
    return Object.keys(this.plugins);
  }

  hasKind(kind: string): boolean {
    return Object.hasOwn(this.plugins, kind);
  }

  /** Two members may make the same plugin at once: the first record stands, and what was written into it. */
  put(kind: string, attributes: Attributes): void {
    if (!this.hasKind(kind)) this.plugins = { ...this.plugins, [kind]: attributes };
  }

  remove(kind: string): void {
    this.plugins = Object.fromEntries(Object.entries(this.plugins).filter(([other]) => other !== kind));
  }

  getAttributes(kind: string): Attributes | undefined {
    return this.hasKind(kind) ? this.plugins[kind] : undefined;
  }

  /** Merges; an attribute that is given without a value goes. */
  updateAttributes(kind: string, attributes: Attributes): void {
    const current = this.getAttributes(kind);
    if (current) this.plugins = { ...this.plugins, [kind]: merged(current, attributes) };
  }
}

/** A new record: keys of `partial` without a value are removed. */
export function merged(record: Attributes, partial: Attributes): Attributes {
  return Object.fromEntries(
    Object.entries({ ...record, ...partial }).filter(([, value]) => value !== undefined),
  );
}

declare({ classId: 0, clazz: InvisiblePluginManager });
