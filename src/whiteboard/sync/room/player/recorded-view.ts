/*
 * Keeps the views on the recorded camera until the viewer moves one that is being led, which
 * switches the mode to Freedom. `attach` gives a `ViewStateObserver` a `forEach` that visits views
 * only in Directory mode, so the mode alone decides whether it reaches them. Before `attach` and
 * after `release`, `follow` and `fitAnew` do nothing.
 */
import { observable, runInAction } from 'mobx';
import { CameraTransformation } from '../../../display/engine/camera/camera-state';
import type { ViewImplement, ViewsHub } from '../../../display/index';
import { ViewVisionMode } from '../../../display/render/views/view-options';
import type { ApplianceManager } from '../../model/index';
import { ViewStateObserver } from '../input/view-state-observer';
import { ObserverMode } from './player-state';

/** The cameras of a replay: they show what was shown in the lesson, until the viewer takes one. */
export class RecordedView {
  private readonly observerMode = observable.box(ObserverMode.Directory);
  private observer: ViewStateObserver | undefined;
  private readonly undos: (() => void)[] = [];

  get mode(): ObserverMode {
    return this.observerMode.get();
  }
  set mode(mode: ObserverMode) {
    runInAction(() => this.observerMode.set(mode));
    // Going back to Directory has to bring the views to the recorded camera at once; in Freedom
    // the observer's `forEach` visits none.
    this.fitAnew();
  }

  /** To be called once, when the model is there. */
  attach(viewsHub: ViewsHub, model: ApplianceManager): void {
    const { callbacks } = viewsHub;
    const forEach: ViewsHub['forEach'] = (visit) => {
      if (this.mode === ObserverMode.Directory) viewsHub.forEach(visit);
    };
    const observer = (this.observer = new ViewStateObserver({ callbacks, forEach }, model));
    this.undos.push(() => observer.release());
    // Views that exist already are watched here, later ones as they are created.
    viewsHub.forEach(this.watch);
    callbacks.on('onCreatedView', this.watch);
    this.undos.push(() => callbacks.off('onCreatedView', this.watch));
  }

  /** The model has changed. */
  follow(): void {
    this.observer?.refreshCameraRectangle();
  }

  /** Also when the recorded view is the same as before. */
  fitAnew(): void {
    this.observer?.showSharedView();
  }

  release(): void {
    // `splice(0)` empties the list before the undos run, so a second release undoes nothing twice.
    for (const undo of this.undos.splice(0)) undo();
    this.observer = undefined;
  }

  private readonly watch = (view: ViewImplement): void => {
    const onTransform = (phase: CameraTransformation): void => {
      const isLed =
        view.mode === ViewVisionMode.Writable || view.mode === ViewVisionMode.FollowSceneAndCamera;
      if (isLed && phase === CameraTransformation.Begin) this.mode = ObserverMode.Freedom;
    };
    view.callbacks.on('onCameraTransform', onTransform);
    this.undos.push(() => view.callbacks.off('onCameraTransform', onTransform));
  };
}
