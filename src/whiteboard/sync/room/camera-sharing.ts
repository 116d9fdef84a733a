import {
  basePixelWidth,
  CameraTransformation,
  type ScreenType,
  type ViewImplement,
  type ViewsHub,
} from '../../display/index';
import { ownChange } from '../engine/batch';
import { InvokeFrequencyLimiter } from '../engine/index';
import type { ApplianceManager } from '../model/index';
import { ViewMode } from '../model/members/view-state';
import type { ViewStateObserver } from './input/view-state-observer';

/** Ms between two positions of a moving camera: each is an action that every member runs. */
const TransformLimitTimeInterval = 50;

interface CameraSharingOptions {
  viewsHub: ViewsHub;
  model: ApplianceManager;
  screenType: ScreenType;
  viewStateObserver: ViewStateObserver;
  isConnected(): boolean;
  canWrite(): boolean;
}

/** Tells the others what this member sees. */
export class CameraSharing {
  private readonly limiter = new InvokeFrequencyLimiter(TransformLimitTimeInterval, () => this.sync());
  private stopWatchingView = (): void => {};

  constructor(private readonly options: CameraSharingOptions) {
    const { viewsHub } = options;
    viewsHub.callbacks.on('onWritableViewChanged', this.watch);
    this.watch(viewsHub.writableView);
  }

  /** The screen got another size. Its user's camera for it comes next, and the one before is nobody's affair. */
  readonly onScreenSizeUpdated = (): void => {
    if (this.isLed) this.options.viewStateObserver.showSharedView();
    else this.limiter.invokeLater();
  };

  readonly share = (): void => this.limiter.invoke();

  release(): void {
    this.options.viewsHub.callbacks.off('onWritableViewChanged', this.watch);
    this.stopWatchingView();
    this.limiter.cancel();
  }

  private get isLed(): boolean {
    return this.options.viewStateObserver.isLed;
  }

  private readonly watch = (view: ViewImplement | null): void => {
    this.stopWatchingView();
    if (!view) return void (this.stopWatchingView = () => {});
    view.callbacks.on('onCameraUpdated', this.share);
    view.callbacks.on('onCameraTransform', this.onCameraTransform);
    this.stopWatchingView = () => {
      view.callbacks.off('onCameraUpdated', this.share);
      view.callbacks.off('onCameraTransform', this.onCameraTransform);
    };
  };

  /** Whoever moves the camera itself stops following. */
  private readonly onCameraTransform = (phase: CameraTransformation): void => {
    const { model, viewStateObserver, isConnected, canWrite } = this.options;
    const isFollower = viewStateObserver.getCurrentMode() === ViewMode.Follower;
    if (phase !== CameraTransformation.Begin || !isConnected() || !isFollower) return;
    if (canWrite()) model.setViewState({ mode: ViewMode.Freedom });
    else ownChange(() => viewStateObserver.overrideWithFreedom(true));
  };

  private sync(): void {
    const { model, viewsHub, screenType, canWrite } = this.options;
    const screen = viewsHub.writableView?.screen;
    if (!screen?.width || !screen.height || !canWrite()) return;
    const pixelWidth = screen.camera.scale * basePixelWidth(screenType);
    // What a follower sees is known, but not how large: by that its tools tell a tap from a stroke.
    if (this.isLed) {
      if (pixelWidth !== model.getViewState().pixelWidth) model.setViewState({ pixelWidth });
      return;
    }
    const { originX, originY, width, height } = screen.visionRectangle;
    model.setViewState({ originX, originY, width, height, pixelWidth });
  }
}
