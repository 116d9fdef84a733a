import { Synced } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { ComponentSnapshot } from '../components/appliance-component';
import { assertRoomFor } from '../components/component-container';
import type { Editable } from '../components/editable';
import { reviveComponent } from '../components/revive';
import { shellOf } from '../components/scene-node';
import { declare } from '../schema/declare';
import { recordCreation } from '../undo/record';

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
    return copies;
  }
}

declare({ classId: 39, clazz: CopyBuffer, data: ['components'] });
