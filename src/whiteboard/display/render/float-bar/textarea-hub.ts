import type { TextareaFormat, TextareaSize, TextareaSizeMap } from '../../../sync/model/index';

type Getter = (override: Partial<TextareaFormat>) => TextareaSize | undefined;

/** Lets the float bar measure the texts that this member holds under a format that they are to get. */
export class TextareaHubImplement {
  private readonly getters = new Map<string, Getter>();

  addTextareaRectGetter(identifier: string, getter: Getter): void {
    this.getters.set(identifier, getter);
  }

  removeTextareaRectGetter(identifier: string): void {
    this.getters.delete(identifier);
  }

  getTextareaSizeMap(override: Partial<TextareaFormat>): TextareaSizeMap {
    const sizes = [...this.getters].map(([identifier, getter]) => [identifier, getter(override)] as const);
    return Object.fromEntries(
      sizes.filter((entry): entry is [string, TextareaSize] => entry[1] !== undefined),
    );
  }
}
