import type { ScreenImplement } from '../screen/screen';
import type { ComponentImplement } from './component';

/** Whether a component is hit by a point of the scene; the margin is in scene units. */
export type HitTest = (
  screen: ScreenImplement,
  component: ComponentImplement,
  x: number,
  y: number,
  hitMargin: number,
) => boolean;

export interface ComponentDefinitionParams {
  name: string;
  /** False for what can't be hit. */
  hitTest?: false | HitTest;
  /** Drawn wherever the camera is. */
  disableVisionTrim?: boolean;
}

/** Whether an engine has something to show of a component right now. */
export type IsVisible = (component: ComponentImplement) => boolean;

let count = 0;

/** One kind of component. Each engine may have a renderer for it. */
export class ComponentDefinitionImplement {
  readonly id = `definition-${++count}`;
  readonly name: string;
  readonly hitTest: false | HitTest;
  readonly disableVisionTrim: boolean;
  private readonly visibilityTests = new Map<object, IsVisible>();

  constructor({ name, hitTest = false, disableVisionTrim = false }: ComponentDefinitionParams) {
    this.name = name;
    this.hitTest = hitTest;
    this.disableVisionTrim = disableVisionTrim;
  }

  addEngine(engine: object, { isVisible = () => true }: { isVisible?: IsVisible | undefined }): void {
    this.visibilityTests.set(engine, isVisible);
  }

  /** One of these engines with something to show is enough. */
  isVisible(component: ComponentImplement, engines: ReadonlySet<object>): boolean {
    for (const [engine, test] of this.visibilityTests)
      if (engines.has(engine) && test(component)) return true;
    return false;
  }
}

export const createComponentDefinition = (params: ComponentDefinitionParams): ComponentDefinitionImplement =>
  new ComponentDefinitionImplement(params);

/** What every render engine checks before it takes a renderer. */
export function assertBindable(definition: unknown, known: { has(id: string): boolean }): void {
  if (!(definition instanceof ComponentDefinitionImplement)) throw new Error('it is not ComponentDefinition');
  if (known.has(definition.id)) throw new Error('define duplicated ComponentDefinition');
}
