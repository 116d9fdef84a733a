import { Synced } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { ComponentSnapshot } from '../components/appliance-component';
import { assertRoomFor } from '../components/component-container';
import type { Editable } from '../components/editable';
import { reviveComponent } from '../components/revive';
import { shellOf } from '../components/scene-node';
import { declare } from '../schema/declare';
import { recordCreation } from '../undo/record';

/** Of all pages together. Their snapshot has at most twice as many bytes, and the service still takes that. */
const MAX_WEIGHT = 30_000_000;

const weights = new WeakMap<object, number>();

/** About the bytes of plain data in a snapshot. It is never changed, so each piece is weighed once. */
function weightOf(value: unknown): number {
  if (typeof value === 'string') return 3 * value.length;
  if (typeof value !== 'object' || value === null || value instanceof Synced) return 12;
  const known = weights.get(value);
  if (known !== undefined) return known;
  const items: unknown[] = Array.isArray(value) ? value : Object.entries(value).flat();
  const weight = items.reduce<number>((sum, item) => sum + weightOf(item), 0);
  weights.set(value, weight);
  return weight;
}

/**
 * For what puts the same thing into many components: copies of copies double what there is with each action, however
 * little their author has sent.
 */
export function assertBearable(context: AbstractApplianceManager): void {
  const members = context.getMemberDisplayers().map(({ memberId }) => context.getViewState(memberId));
  // Somebody may still be on a page that was removed.
  const scenes = new Set([...context.scenes.listNodes(), ...members.flatMap(({ page }) => page ?? [])]);
  const weight = [...scenes]
    .flatMap(({ components }) => components)
    .reduce((sum, { $values }) => $values.reduce<number>((own, value) => own + weightOf(value), sum), 0);
  if (weight > MAX_WEIGHT) throw new Error('the board is full');
}

/** Copied components, apart from any scene. */
export class CopyBuffer extends Synced {
  declare components: readonly ComponentSnapshot[];

  constructor(components: readonly Editable[] = []) {
    super();
    this.components = components.map((component) => component.snapshot());
  }

  snapshot(): ComponentSnapshot {
    return { components: this.components };
  }

  recover(snapshot: ComponentSnapshot): void {
    this.components = snapshot.components as readonly ComponentSnapshot[];
  }

  /** New components on the current scene, centred on a point; one undoable step. */
  injectToScene(context: AbstractApplianceManager, x: number, y: number): Editable[] {
    assertRoomFor(this.components.length, context.scene);
    const copies = this.components.map((snapshot) => reviveComponent(context, snapshot, true));
    const box = shellOf(copies);
    if (!box) return copies;
    for (const copy of copies) {
      copy.originX += x - box.originX - box.width / 2;
      copy.originY += y - box.originY - box.height / 2;
      recordCreation(context, copy);
    }
    const { scene } = context;
    scene.components = scene.components.concat(copies);
    assertBearable(context);
    return copies;
  }
}

declare({ classId: 39, clazz: CopyBuffer, data: ['components'] });
