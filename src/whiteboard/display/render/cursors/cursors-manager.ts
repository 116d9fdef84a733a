/*
 * Puts the cursors of a board's members on a screen, in one set for laser pointers and, given an
 * adapter, a second for the other tools. A MobX autorun passes the member list to the sets when
 * something it read changes. Hiding empties them, and a change of scene sends their cursors to
 * rest. `release` ends both reactions and removes the cursors.
 */
import { autorun, computed, observable, reaction, runInAction } from 'mobx';
import { ApplianceNames } from '../../../sync/model/appliances/appliance-names';
import { TextareaShape, type ApplianceManager, type MemberDisplayer } from '../../../sync/model/index';
import { ViewMode } from '../../../sync/model/members/view-state';
import { isHTMLRenderEngine, type AbstractRenderEngine, type ScreenImplement } from '../../engine/index';
import type { CursorAdapter } from './cursor-adapter';
import { CursorStateNodesSet } from './cursor-nodes-set';
import type { TextOf } from './cursor-state-node';
import { LaserPointerCursorAdapter } from './laser-pointer';

/** Layers that held the cursors before engines had names. */
const LEGACY_LAYOUTS: Record<string, number> = { '2.0.0': 4, '2.1.0': 5 };

/**
 * Version 2.1.0 asks for the legacy engine at place 5; a version missing from the table throws.
 * The result is undefined if no engine has that place.
 */
function legacyEngine(appVersion: string, { scene }: ScreenImplement): AbstractRenderEngine | undefined {
  const orderIndex = LEGACY_LAYOUTS[appVersion];
  if (orderIndex === undefined) throw new Error(`invalid app version ${appVersion}`);
  return scene.getEngineWithLegacyLayout(orderIndex);
}

export interface CursorsManagerOptions {
  appVersion: string;
  applianceManager: ApplianceManager;
  screen: ScreenImplement;
  /** The mouse-cursor engine. */
  engine?: AbstractRenderEngine | undefined;
  /**
   * This and `isHidden` are starting values, copied into observable state that `updateObserverId`
   * and `setHidden` change later.
   */
  observerId: number;
  isHidden: boolean;
  /** Leaves out the client's own member. */
  willHideObserver: boolean;
  adapter?: CursorAdapter | undefined;
}

const pointsByLaser = (member: MemberDisplayer): boolean =>
  member.currentApplianceName === ApplianceNames.laserPointer;

/** Shows where the other members point. */
export class CursorsManager {
  private readonly state;
  private readonly nodeSets: readonly CursorStateNodesSet[];
  private readonly undo: readonly (() => void)[];
  /** By the number of the member who types into them. */
  private readonly texts = computed(() => {
    const { components } = this.options.applianceManager.scene;
    const texts = components.filter((component) => component instanceof TextareaShape);
    // If a member edits two texts, the later one in the scene wins.
    return new Map(texts.map((text) => [text.editedBy, text]));
  });

  constructor(private readonly options: CursorsManagerOptions) {
    const { appVersion, screen, adapter, observerId, isHidden } = options;
    const engine = options.engine ?? legacyEngine(appVersion, screen);
    if (!isHTMLRenderEngine(engine)) throw new Error('cursors need an engine of page elements');
    this.state = observable({ observerId, isHidden });
    const textOf: TextOf = ({ memberId }) => this.texts.get().get(memberId);
    const nodeSet = (idPrefix: string, drawnBy: CursorAdapter, byLaser: boolean) =>
      new CursorStateNodesSet(idPrefix, drawnBy, engine, screen, textOf, (member) =>
        this.isShown(member, byLaser),
      );
    const lasers = nodeSet('laser-pointer-', LaserPointerCursorAdapter, true);
    this.nodeSets = adapter ? [lasers, nodeSet('cursor-', adapter, false)] : [lasers];
    // Comes last because `autorun` calls `update` at once, which needs `state` and `nodeSets`. The
    // reaction waits for the first change of scene.
    this.undo = [
      autorun(() => this.update()),
      reaction(
        () => options.applianceManager.scene,
        () => this.nodeSets.forEach((set) => set.goToRest()),
      ),
    ];
  }

  get isHidden(): boolean {
    return this.state.isHidden;
  }

  setHidden(isHidden: boolean): void {
    runInAction(() => (this.state.isHidden = isHidden));
  }
  updateObserverId(id: number): void {
    runInAction(() => (this.state.observerId = id));
  }
  updateScreenSize(): void {
    for (const set of this.nodeSets) set.updateScreenSize();
  }
  release(): void {
    // The reactions stop first, so that they can't fill the sets again once these are emptied.
    for (const undo of this.undo) undo();
    for (const set of this.nodeSets) set.removeAll();
  }

  /**
   * A member who isn't left out matches just one value of `byLaser`, so taking up the laser moves
   * the cursor from the adapter's set to the lasers.
   */
  private isShown(member: MemberDisplayer, byLaser: boolean): boolean {
    const isSelf = this.options.willHideObserver && member.memberId === this.state.observerId;
    return !isSelf && pointsByLaser(member) === byLaser;
  }

  private update(): void {
    // Reading `isHidden` here makes the autorun run again on `setHidden(false)`, which builds the
    // cursors anew.
    if (this.state.isHidden) {
      for (const set of this.nodeSets) set.removeAll();
      return;
    }
    const displayers = this.options.applianceManager.getMemberDisplayers();
    const self = displayers.find((member) => member.memberId === this.state.observerId);
    // In a mode other than Freedom, cursors jump instead of gliding while the screen is in
    // transition. An observer who isn't in the list counts as not fixed.
    const isFixed = self !== undefined && self.mode !== ViewMode.Freedom;
    for (const set of this.nodeSets) set.updateMemberDisplayers(displayers, isFixed);
  }
}
