import { action, computed, makeObservable, observableRef } from 'mobx';
import type { CameraStateRecord, ViewImplement } from '../../../display/index';
import { Delayer } from '../../engine/index';

/** Without a new position for this long, ms, the camera has arrived. */
const ARRIVED_MS = 150;

/** Where the main view's camera is, and the scale that it is on its way to. */
export class CameraObserver {
  cameraState: CameraStateRecord = Object.freeze({ centerX: 0, centerY: 0, scale: 1 });
  private askedScale: number | undefined = undefined;
  private readonly arrival = new Delayer(() => this.setAskedScale(undefined));
  private stopFollowing = (): void => {};

  constructor() {
    makeObservable<this, 'askedScale' | 'update' | 'setAskedScale'>(this, {
      cameraState: observableRef,
      askedScale: observableRef,
      zoomScale: computed,
      update: action,
      setAskedScale: action,
    });
  }

  /** While a camera glides, callers want to know where to, and not each scale on its way. */
  get zoomScale(): number {
    return this.askedScale ?? this.cameraState.scale;
  }

  follow(view: ViewImplement): void {
    this.stopFollowing();
    const update = (camera: CameraStateRecord): void => this.update(camera);
    view.callbacks.on('onCameraUpdated', update);
    this.stopFollowing = () => view.callbacks.off('onCameraUpdated', update);
    update(view.camera);
  }

  expectScale(scale: number): void {
    this.setAskedScale(scale);
    this.arrival.refreshAndInvokeAfterInterval(ARRIVED_MS);
  }

  dispose(): void {
    this.stopFollowing();
    this.arrival.cancel();
  }

  private update(camera: CameraStateRecord): void {
    this.cameraState = camera;
    if (this.arrival.isRunning) this.arrival.refreshAndInvokeAfterInterval(ARRIVED_MS);
  }

  private setAskedScale(scale: number | undefined): void {
    this.askedScale = scale;
  }
}
