/*
 * Collects pairs of redo and undo steps while a member works, and later applies such steps to the
 * components of the board. While enabled, commit stamps both steps with the path of the current
 * scene and appends them to a pending list; takeCommit turns that list into two maps by protoKey
 * and empties it. execute goes the other way: it finds the scene and component of each step, then
 * creates, changes and deletes in that order. Recording must be enabled first, since commit throws
 * otherwise, while execute just returns.
 */
import { Synced } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { Editable } from '../components/editable';
import { reviveComponent } from '../components/revive';
import type { SceneNode } from '../components/scene-node';
import { TextareaShape } from '../components/textarea-shape';
import { declare } from '../schema/declare';
import { refreshEditorRectangles } from '../selection/editor-rectangles';
import type { Commit, Step, StepMap } from './steps';

type Pending = readonly [protoKey: string, redo: Step, undo: Step];

/** Components by key, scene by scene: an undo may touch thousands of them. */
class ComponentIndex {
  private readonly scenes = new Map<SceneNode, Map<string, Editable>>();

  of(scene: SceneNode): Map<string, Editable> {
    let components = this.scenes.get(scene);
    if (components) return components;
    components = new Map();
    // Going backwards lets the front component win when two share a key: of [A, B], both with key
    // k, B is set first and A then overwrites it.
    for (const component of scene.components.toReversed())
      if (component instanceof Editable) components.set(component.protoKey, component);
    this.scenes.set(scene, components);
    return components;
  }
}

/** One member's undo: collects the steps of what it does, and runs them again when it asks. */
export class ExecutorHub extends Synced {
  declare protected context: AbstractApplianceManager;
  /** In the order of their commits. A list, since one action may bring thousands. */
  declare protected commiter: readonly Pending[] | null;
  declare protected _enable: boolean;

  constructor(context: AbstractApplianceManager) {
    super();
    this.context = context;
    this.commiter = null;
    this._enable = false;
  }

  get enable(): boolean {
    return this._enable;
  }
  set enable(enable: boolean) {
    this._enable = enable;
    // Pending steps don't survive being switched off, so switching on again starts from an empty
    // list.
    if (!enable) this.commiter = null;
  }

  /** A later pair for the same component replaces the earlier one. */
  commit(protoKey: string, redoStep: Step, undoStep: Step): void {
    if (!this.enable) throw new Error('not enable exectuor hub');
    // The path goes into the steps instead of the scene, so that they find their page again even
    // when another one is shown. A scene without a path records nothing.
    const path = this.context.scenes.findPath(this.context.scene.identifier);
    if (!path) return;
    const pending: Pending = [protoKey, { ...redoStep, path }, { ...undoStep, path }];
    // The extra brackets matter: concat flattens one level and would otherwise append the three
    // parts of the pair as separate entries.
    this.commiter = (this.commiter ?? []).concat([pending]);
  }

  takeCommit(): Commit | null {
    const pending = this.commiter;
    this.commiter = null;
    if (!pending) return null;
    return {
      redo: Object.fromEntries(pending.map(([key, redo]) => [key, redo])),
      undo: Object.fromEntries(pending.map(([key, , undo]) => [key, undo])),
    };
  }

  execute(steps: StepMap): void {
    if (!this.enable) return;
    // The index lives for one run, because changes made to a scene elsewhere would leave it
    // outdated.
    const index = new ComponentIndex();
    for (const [protoKey, step] of Object.entries(steps)) this.executeOne(protoKey, step, index);
    refreshEditorRectangles(this.context);
  }

  /** Somebody may have removed the scene or the component since: then there is nothing to do. */
  private executeOne(protoKey: string, step: Step, index: ComponentIndex): void {
    const { context } = this;
    const scene = step.path ? context.scenes.getScene(step.path) : context.scene;
    if (!scene) return;
    // A creation that runs twice finds its component the second time and adds no duplicate.
    if (step.create && !this.findComponent(protoKey, scene, index)) {
      const created = reviveComponent(context, step.create);
      scene.addComponent(created);
      // The lookup below reads the index and not the scene, so both must change together.
      index.of(scene).set(protoKey, created);
    }
    const component = this.findComponent(protoKey, scene, index);
    if (component) this.change(component, step);
    if (component && step.delete) {
      scene.removeComponent(component);
      index.of(scene).delete(protoKey);
    }
    if (step.cleanPPT) scene.cleanPPT(context);
    if (step.setPPT) scene.recoverPPT(step.setPPT);
  }

  private change(component: Editable, { updateRect, updateTextarea, updateTextareaFormat }: Step): void {
    if (updateRect) {
      component.originX = updateRect.x;
      component.originY = updateRect.y;
      component.width = updateRect.width;
      component.height = updateRect.height;
    }
    if (!(component instanceof TextareaShape)) return;
    // This needs the new rectangle, so it comes after the four assignments above.
    if (updateRect) component.adjustToKeepUniformScale();
    if (updateTextarea) component.recoverTextareaBox(updateTextarea);
    if (updateTextareaFormat) component.recoverFormat(updateTextareaFormat);
  }

  private findComponent(protoKey: string, scene: SceneNode, index: ComponentIndex): Editable | undefined {
    return index.of(scene).get(protoKey);
  }
}

declare({ classId: 4, clazz: ExecutorHub, data: ['commiter'] });
