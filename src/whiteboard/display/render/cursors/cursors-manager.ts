import { autorun, observable, runInAction } from 'mobx';
import { ApplianceNames } from '../../../sync/model/appliances/appliance-names';
import type { ApplianceManager, MemberDisplayer } from '../../../sync/model/index';
import { ViewMode } from '../../../sync/model/members/view-state';
import { isHTMLRenderEngine, type AbstractRenderEngine, type ScreenImplement } from '../../engine/index';
import type { CursorAdapter } from './cursor-adapter';
import { CursorStateNodesSet } from './cursor-nodes-set';
import { LaserPointerCursorAdapter } from './laser-pointer';

/** Layers that held the cursors before engines had names. */
const LEGACY_LAYOUTS: Record<string, number> = { '2.0.0': 4, '2.1.0': 5 };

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
  private readonly stop: () => void;

  constructor(private readonly options: CursorsManagerOptions) {
    const { appVersion, screen, adapter, observerId, isHidden } = options;
    const engine = options.engine ?? legacyEngine(appVersion, screen);
    if (!isHTMLRenderEngine(engine)) throw new Error('cursors need an engine of page elements');
    this.state = observable({ observerId, isHidden });
    const lasers = new CursorStateNodesSet(
      'laser-pointer-',
      LaserPointerCursorAdapter,
      engine,
      screen,
      (member) => this.isShown(member, true),
    );
    const cursors = adapter
      ? [new CursorStateNodesSet('cursor-', adapter, engine, screen, (member) => this.isShown(member, false))]
      : [];
    this.nodeSets = [lasers, ...cursors];
    this.stop = autorun(() => this.update());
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
    this.stop();
    for (const set of this.nodeSets) set.removeAll();
  }

  private isShown(member: MemberDisplayer, byLaser: boolean): boolean {
    const isSelf = this.options.willHideObserver && member.memberId === this.state.observerId;
    return !isSelf && pointsByLaser(member) === byLaser;
  }

  private update(): void {
    if (this.state.isHidden) {
      for (const set of this.nodeSets) set.removeAll();
      return;
    }
    const displayers = this.options.applianceManager.getMemberDisplayers();
    const self = displayers.find((member) => member.memberId === this.state.observerId);
    const isFixed = self !== undefined && self.mode !== ViewMode.Freedom;
    for (const set of this.nodeSets) set.updateMemberDisplayers(displayers, isFixed);
  }
}
