import type { Rectangle } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { record, recordDeletion } from '../undo/record';
import { BackgroundImage, type PptRecord } from './background-image';
import { ComponentContainer } from './component-container';
import { Editable } from './editable';

/** The slide has steps of its own beside those of the components. */
const PPT_KEY = 'ppt';

/** One page of the board. */
export class SceneNode extends ComponentContainer {
  declare ppt: PptRecord | undefined;
  declare name: string;

  constructor(name: string, ppt?: PptRecord) {
    super();
    this.name = name;
    if (ppt) this.recoverPPT(ppt);
  }

  /** What has been drawn or placed here, without the slide and the members' selections. */
  get componentsCount(): number {
    return this.components.reduce((count, component) => count + Number(component instanceof Editable), 0);
  }

  /** The topmost of the components that the author's screen found under the pointer. */
  editableWithHitIdentifies(identifiers: readonly string[]): Editable | undefined {
    return this.editablesWithHitIdentifies(identifiers).at(-1);
  }

  editablesWithHitIdentifies(identifiers: readonly string[]): Editable[] {
    if (!identifiers.length) return [];
    return this.components.filter(
      (component): component is Editable =>
        component instanceof Editable && component.selectable && identifiers.includes(component.identifier),
    );
  }

  /** What the components cover together; nothing on an empty page. */
  shellRectangle(): Rectangle | undefined {
    return shellOf(this.components.filter((component) => component instanceof Editable));
  }

  /** Everything but the slide goes. */
  cleanComponents(context: AbstractApplianceManager): void {
    // What somebody still draws can't be brought back; what somebody types can.
    for (const component of this.components)
      if (component instanceof Editable && component.selectable) recordDeletion(context, component);
    this.components = this.components.filter((component) => component instanceof BackgroundImage);
  }

  cleanPPT(context: AbstractApplianceManager): void {
    const { ppt } = this;
    if (!ppt) return;
    record(
      context,
      PPT_KEY,
      () => ({ cleanPPT: true }),
      () => ({ setPPT: ppt }),
    );
    this.ppt = undefined;
    this.cleanBackgroundImage();
  }

  recoverPPT(ppt: PptRecord): void {
    this.cleanBackgroundImage();
    this.ppt = ppt;
    this.addComponentAt(new BackgroundImage(ppt), 0);
  }

  private cleanBackgroundImage(): void {
    const background = this.findComponentFromBottom((component) => component instanceof BackgroundImage);
    if (background) this.removeComponent(background);
  }
}

export function shellOf(rectangles: readonly Rectangle[]): Rectangle | undefined {
  const [first, ...others] = rectangles;
  if (!first) return undefined;
  let [left, top] = [first.originX, first.originY];
  let [right, bottom] = [left + first.width, top + first.height];
  for (const { originX, originY, width, height } of others) {
    left = Math.min(left, originX);
    top = Math.min(top, originY);
    right = Math.max(right, originX + width);
    bottom = Math.max(bottom, originY + height);
  }
  return { originX: left, originY: top, width: right - left, height: bottom - top };
}

declare({ classId: 44, clazz: SceneNode, superClass: ComponentContainer });
