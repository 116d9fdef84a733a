import { action, compareStructural, makeObservable, observable, reaction, when } from 'mobx';
import { AnimationMode, RectangleAdapterMode } from '../../../display/engine/camera/camera-state';
import { ViewVisionMode } from '../../../display/render/views/view-options';
import type { Rectangle } from '../../../primitives';
import { copy } from '../../engine/index';
import type { ViewImplement, ViewsHub } from '../../../display/index';
import type { ApplianceManager, MemberInformation } from '../../model/index';
import { ViewMode } from '../../model/members/view-state';
import type { ScenePath } from '../../model/scenes/scene-path';

export interface BroadcastStateRecord {
  /** The mode in force for this client. */
  mode: ViewMode;
  broadcasterId?: number;
  broadcasterInformation?: MemberInformation;
}

const FOLLOWING = [ViewVisionMode.Writable, ViewVisionMode.FollowSceneAndCamera];

/** Whose view this client shows: its own, or that of the member who broadcasts. */
export class ViewStateObserver {
  isReadonlyMode = false;
  /** A reader looks around by itself; the others hear nothing of it. */
  isOverrideWithFreedom = false;
  private previousRectangle: Rectangle | undefined;
  /** The page that it showed. */
  private previousPath: ScenePath | undefined;
  private stopOverrideWatcher: (() => void) | undefined;
  private readonly stopFollowerReaction: () => void;

  constructor(
    private readonly viewsHub: Pick<ViewsHub, 'forEach' | 'callbacks'>,
    private readonly model: ApplianceManager,
  ) {
    makeObservable(this, {
      isReadonlyMode: observable,
      isOverrideWithFreedom: observable,
      setReadonlyMode: action,
      overrideWithFreedom: action,
    });
    viewsHub.callbacks.on('onCreatedView', this.onCreatedView);
    this.stopFollowerReaction = reaction(
      () => this.getCurrentMode() === ViewMode.Follower,
      (isFollower) => {
        this.previousRectangle = undefined;
        if (isFollower) this.refreshCameraRectangle();
      },
      { fireImmediately: true },
    );
  }

  setReadonlyMode(isReadonly: boolean): void {
    if (isReadonly === this.isReadonlyMode) return;
    this.isReadonlyMode = isReadonly;
    if (!isReadonly) this.stopWatching();
  }

  overrideWithFreedom(isFree: boolean): void {
    if (!this.isReadonlyMode || isFree === this.isOverrideWithFreedom) return;
    this.isOverrideWithFreedom = isFree;
    this.stopWatching();
    if (!isFree) return;
    this.stopOverrideWatcher = when(
      () => this.model.getViewState().mode === ViewMode.Freedom,
      () => this.overrideWithFreedom(false),
    );
  }

  getCurrentMode(): ViewMode {
    if (this.isReadonlyMode && this.isOverrideWithFreedom) return ViewMode.Freedom;
    return this.model.getViewState().mode;
  }

  getBroadcastState(): BroadcastStateRecord {
    const mode = this.getCurrentMode();
    const broadcasterId = this.model.getBroadcasterId();
    if (broadcasterId === undefined) return { mode };
    const information = this.model.getInformationWithMemberId(broadcasterId);
    return { mode, broadcasterId, ...(information && { broadcasterInformation: copy(information) }) };
  }

  refreshCameraRectangle(): void {
    const { originX, originY, width, height } = this.model.getViewState();
    const rectangle = { originX, originY, width, height };
    // Nobody has shown a view yet.
    if (!width || !height || compareStructural(rectangle, this.previousRectangle)) return;
    this.previousRectangle = rectangle;
    const path = this.model.scenes.currentPath;
    // On another page there is no way from the old view to the new one.
    const isSamePage = compareStructural(path, this.previousPath);
    this.previousPath = path;
    const animation = isSamePage ? AnimationMode.Continuous : AnimationMode.Immediately;
    this.viewsHub.forEach((view) => this.adapt(view, rectangle, animation));
  }

  /** The shared view fits another screen differently. */
  refreshAfterResize(): void {
    this.previousRectangle = undefined;
    this.refreshCameraRectangle();
  }

  release(): void {
    this.stopWatching();
    this.viewsHub.callbacks.off('onCreatedView', this.onCreatedView);
    this.stopFollowerReaction();
  }

  private readonly onCreatedView = (view: ViewImplement): void => {
    if (this.previousRectangle) this.adapt(view, this.previousRectangle);
  };

  private adapt(view: ViewImplement, rectangle: Rectangle, animationMode = AnimationMode.Continuous): void {
    if (!FOLLOWING.includes(view.mode)) return;
    view.screen.adaptRectangle({
      ...rectangle,
      animationMode,
      adapterMode: RectangleAdapterMode.Centering,
    });
  }

  private stopWatching(): void {
    this.stopOverrideWatcher?.();
    this.stopOverrideWatcher = undefined;
  }
}
