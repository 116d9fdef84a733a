/*
 * Shows one page of the model on a screen: the focused path if one is set, else the model's
 * current one. A MobX reaction on the path and its components leads to refreshSceneComponents,
 * which takes down the old page if the path has changed, then hands the list to the container and,
 * unless masked, to the float bar. Releasing ends the reaction and clears both.
 */
import { reaction } from 'mobx';
import type { Point } from '../../../primitives';
import type { ApplianceComponent, ApplianceManager } from '../../../sync/model/index';
import { textOfPath } from '../../../sync/model/scenes/scene-path';
import type { ComponentImplement, ScreenImplement } from '../../engine/index';
import { FloatBarManager } from '../float-bar/float-bar-manager';
import { ApplianceContainer } from './appliance-container';
import { findDefinition, type EnginesHub } from './engines-hub';

type Components = readonly ApplianceComponent[];

/** A model object's identifier to the name of one of its parts. */
export type TargetsMap = Record<string, string>;

/**
 * One shared array, so that a page that isn't found gives the same list each time and the
 * container sees no change.
 */
const NO_COMPONENTS: Components = [];

/** Keeps a screen's scene in step with one page of the model. */
export class WhiteboardRender {
  private container: ApplianceContainer;
  private readonly floatBar: FloatBarManager;
  private shownPath: string;
  private focusPath: string | undefined;
  private isMasked = false;
  private readonly stopWatching: () => void;

  constructor(
    private readonly screen: ScreenImplement,
    private readonly applianceManager: ApplianceManager,
    private readonly engines: EnginesHub,
  ) {
    this.shownPath = this.path;
    this.floatBar = new FloatBarManager(screen);
    this.container = this.createContainer();
    // Fires at once, so the path, the float bar and the container have to be set before it.
    this.stopWatching = reaction(
      () => [this.path, this.components],
      () => this.refreshSceneComponents(),
      { fireImmediately: true },
    );
  }

  get focusScenePath(): string | undefined {
    return this.focusPath;
  }
  set focusScenePath(path: string | undefined) {
    if (path === this.focusPath) return;
    this.focusPath = path;
    // The focus path is a plain field whose change wakes no reaction, so the refresh is called by
    // hand.
    this.refreshSceneComponents();
  }

  get floatBarMask(): boolean {
    return this.isMasked;
  }
  set floatBarMask(isMasked: boolean) {
    if (isMasked === this.isMasked) return;
    this.isMasked = isMasked;
    // While masked, refreshes pass the float bar by, so it has to get the current list when the
    // mask goes.
    if (isMasked) this.floatBar.clean();
    else this.floatBar.refreshSceneComponents(this.components);
  }

  /** Cheap when nothing has changed. */
  refreshSceneComponents(): void {
    const { path, components } = this;
    if (path !== this.shownPath) this.turnTo(path);
    this.container.refreshSceneComponents(components);
    if (!this.isMasked) this.floatBar.refreshSceneComponents(components);
  }

  /** The part of a model object's component at a point of the scene, if its definition knows of parts. */
  getTargetsMap({ id, payload }: ComponentImplement, point: Point): TargetsMap | undefined {
    const target = findDefinition(this.engines, payload).findTarget?.(payload, point);
    return target === undefined ? undefined : { [id]: target };
  }

  release(): void {
    // Comes first, so that a change of the model can't fill the scene again.
    this.stopWatching();
    this.floatBar.clean();
    this.container.release();
  }

  private get path(): string {
    return this.focusPath ?? textOfPath(this.applianceManager.scenes.currentPath);
  }

  private get components(): Components {
    // The first character is dropped as the leading slash: /a/b becomes a and b. A focus path must
    // therefore begin with one.
    const scene = this.applianceManager.scenes.getScene(this.path.slice(1).split('/'));
    return scene?.components ?? NO_COMPONENTS;
  }

  private createContainer(): ApplianceContainer {
    return new ApplianceContainer(this.screen, (modelObject) => findDefinition(this.engines, modelObject));
  }

  private turnTo(path: string): void {
    this.shownPath = path;
    this.floatBar.clean();
    this.container.release();
    this.container = this.createContainer();
  }
}
