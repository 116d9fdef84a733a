/*
 * Owns one component tree and acts as its root group, so components are added to a scene as to a
 * nested group. Updates and sorts from nested groups arrive through one shared reporter and fan
 * out to two sets of listeners. It also creates screens and settles which render engines they get.
 */
import type { DeviceType, LogWriter } from '../../../primitives';
import { isRenderEngine, type AbstractRenderEngine } from '../render-engine';
import { ScreenImplement, type ScreenOptions } from '../screen/screen';
import type { ComponentImplement, ComponentUpdaterBehavior } from './component';
import { GroupImplement } from './group';
import { ProtoTree } from './proto-tree';

export interface ComponentUpdate {
  node: ComponentImplement;
  behavior: ComponentUpdaterBehavior;
}

/** Engines that serve every screen which is created without its own. */
export interface LegacyLayoutNode {
  readonly engines?: Readonly<Record<string, AbstractRenderEngine>>;
}

export interface CreateScreenOptions extends Omit<ScreenOptions, 'engines'> {
  engines?: readonly AbstractRenderEngine[];
}

/** An unbounded plane with components. Screens show it through cameras. */
export class SceneImplement extends GroupImplement {
  private readonly updateListeners = new Set<(update: ComponentUpdate) => void>();
  private readonly sortedListeners = new Set<(group: GroupImplement) => void>();

  static create(deviceType: DeviceType, logger: LogWriter, legacy: LegacyLayoutNode = {}): SceneImplement {
    return new SceneImplement(deviceType, logger, legacy, new ProtoTree());
  }

  private constructor(
    readonly deviceType: DeviceType,
    readonly logger: LogWriter,
    private readonly legacy: LegacyLayoutNode,
    override readonly tree: ProtoTree,
  ) {
    // These arrow functions may mention `this` ahead of `super` because they run later. The
    // listener sets exist once `super` has returned, so nothing may be reported during it.
    super(tree, tree.root, {
      update: (node, behavior) => this.reportComponentUpdate(node, behavior),
      sortGroup: (group) => {
        for (const listener of this.sortedListeners) listener(group);
      },
    });
    // Gives the root node its group, as `addGroup` does for nested ones.
    tree.root.value = this;
  }

  createScreen(options: CreateScreenOptions): ScreenImplement {
    return new ScreenImplement(this, { ...options, engines: this.collectEngines(options) });
  }

  /** Those with a place in the stack first. */
  collectEngines({ engines: given }: Pick<CreateScreenOptions, 'engines'>): readonly AbstractRenderEngine[] {
    if (given?.some((engine) => !isRenderEngine(engine))) throw new Error('it is not RenderEngine');
    // An empty array counts as given and yields no engines; the legacy ones serve when the option
    // is absent. An engine given twice is taken once.
    const engines = given ? [...new Set(given)] : Object.values(this.legacy.engines ?? {});
    // Place 0 counts too, hence the test against undefined. The filters keep the given order and
    // don't sort by place: engines with places none, 2, 0 come out as 2, 0, none.
    const isPlaced = ({ orderIndex }: AbstractRenderEngine) => orderIndex !== undefined;
    return Object.freeze([...engines.filter(isPlaced), ...engines.filter((engine) => !isPlaced(engine))]);
  }

  getEngineWithLegacyLayout(orderIndex: number): AbstractRenderEngine | undefined {
    return Object.values(this.legacy.engines ?? {}).find((engine) => engine.orderIndex === orderIndex);
  }

  reportComponentUpdate(node: ComponentImplement, behavior: ComponentUpdaterBehavior): void {
    for (const listener of this.updateListeners) listener({ node, behavior });
  }

  /**
   * Listeners sit in a set: the same function added twice is called once, and removal needs that
   * same function.
   */
  addComponentUpdateListener(listener: (update: ComponentUpdate) => void): void {
    this.updateListeners.add(listener);
  }
  removeComponentUpdateListener(listener: (update: ComponentUpdate) => void): void {
    this.updateListeners.delete(listener);
  }
  addGroupSortedListener(listener: (group: GroupImplement) => void): void {
    this.sortedListeners.add(listener);
  }
  removeGroupSortedListener(listener: (group: GroupImplement) => void): void {
    this.sortedListeners.delete(listener);
  }
}
