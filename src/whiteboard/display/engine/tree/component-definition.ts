import type { Point } from '../../../primitives';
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

/** The name of the part of a model object that lies at a point of the scene. */
export type FindTarget = (payload: object, point: Point) => string | undefined;

export interface ComponentDefinitionParams {
  name: string;
  /** False for what can't be hit. */
  hitTest?: false | HitTest;
  /** Drawn wherever the camera is. */
  disableVisionTrim?: boolean;
  /** For parts that have no page element of their own to carry a `data-target`. */
  findTarget?: FindTarget;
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
  readonly findTarget: FindTarget | undefined;
  private readonly visibilityTests = new Map<object, IsVisible>();

  constructor({ name, hitTest = false, disableVisionTrim = false, findTarget }: ComponentDefinitionParams) {
    this.name = name;
    this.hitTest = hitTest;
    this.disableVisionTrim = disableVisionTrim;
    this.findTarget = findTarget;
  }

  addEngine(engine: object, { isVisible = () => true }: { isVisible?: IsVisible | undefined }): void {
    this.visibilityTests.set(engine, isVisible);
  }

  /** One engine with something to show is enough. */
  isVisible(component: ComponentImplement, engines?: ReadonlySet<object>): boolean {
    for (const [engine, test] of this.visibilityTests)
      if ((!engines || engines.has(engine)) && test(component)) return true;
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
