/*
 * Wraps a record of named values and converts them on reading. The optional getters give undefined
 * for what is missing or cannot be converted; the others build on them and send the result or the
 * caller's fallback through required, which throws if both are undefined. ExtraAttributes adds
 * colours to this, for values that need not be strings.
 */
import type { Fill } from '../style/fill';

/** Typed access to named values. A getter without a default fails when the value is missing. */
export class Attributes<Value = string> {
  constructor(
    private readonly owner: string,
    readonly attributes: Readonly<Record<string, Value | undefined>>,
  ) {}

  has(name: string): boolean {
    return this.getOptional(name) !== undefined;
  }

  getOptional(name: string): Value | undefined {
    // Only own keys count, so a name such as constructor does not find what every object inherits.
    return Object.hasOwn(this.attributes, name) ? this.attributes[name] : undefined;
  }

  getStringOptional(name: string): string | undefined {
    const value = this.getOptional(name);
    return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
  }

  getString(name: string, fallback?: string): string {
    return this.required(name, this.getStringOptional(name) ?? fallback);
  }

  /** Strict files write "50%" where others write 50000; both give 50000. */
  getNumberOptional(name: string): number | undefined {
    const text = this.getStringOptional(name) ?? '';
    // A missing value is read as an empty text, which parses to NaN and so gives undefined.
    const value = parseFloat(text) * (text.endsWith('%') ? 1000 : 1);
    return Number.isFinite(value) ? value : undefined;
  }

  getNumber(name: string, fallback?: number): number {
    return this.required(name, this.getNumberOptional(name) ?? fallback);
  }

  getBoolean(name: string, fallback?: boolean): boolean {
    const value: unknown = this.getOptional(name);
    // The fallback serves only a missing value; one that is present but not listed below is false.
    if (value === undefined) return this.required(name, fallback);
    return value === true || value === '1' || value === 'true' || value === 'on';
  }

  protected required<T>(name: string, value: T | undefined): T {
    // Values such as 0, false and an empty string count as present.
    if (value === undefined) throw new Error(`${this.owner} has no attribute "${name}"`);
    return value;
  }
}

/** What an element has once layout, master and theme have had their say. */
export class ExtraAttributes extends Attributes<unknown> {
  getColorOptional(name: string, fallback?: Fill): Fill | undefined {
    // The in operator throws on a primitive, so the object check has to come first.
    const value = this.getOptional(name);
    return value instanceof Object && 'rgb' in value ? (value as Fill) : fallback;
  }

  getColor(name: string, fallback?: Fill): Fill {
    return this.required(name, this.getColorOptional(name, fallback));
  }
}
