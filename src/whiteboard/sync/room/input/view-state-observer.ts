import { action, compareStructural, makeObservable, observable, reaction, when } from 'mobx';
import { AnimationMode } from '../../../display/engine/camera/camera-state';
import { ViewVisionMode } from '../../../display/render/views/view-options';
import type { Rectangle } from '../../../primitives';
import { copy } from '../../engine/index';
import type { ViewImplement, ViewsHub } from '../../../display/index';
import type { ApplianceManager, MemberInformation } from '../../model/index';
import { ViewMode } from '../../model/members/view-state';
import type { ScenePath } from '../../model/scenes/scene-path';
import { cameraShowing, shownPartOf, type ShownPart } from '../shown-part';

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
  private previousPart: ShownPart | undefined;
  private previousView: Rectangle | undefined;
  /** The page that was shown, and the one for which the broadcaster's view came. */
  private previousPath: ScenePath | undefined;
  private viewPath: ScenePath | undefined;
  private stopOverrideWatcher: (() => void) | undefined;
  private readonly stopFollowerReaction: () => void;

  constructor(
    private readonly viewsHub: Pick<ViewsHub, 'forEach' | 'callbacks'>,
    private readonly model: ApplianceManager,
    private readonly isPressed = () => false,
  ) {
    makeObservable(this, {
      isReadonlyMode: observable,
      isOverrideWithFreedom: observable,
      setReadonlyMode: action,
      overrideWithFreedom: action,
    });
    viewsHub.callbacks.on('onCreatedView', this.onCreatedView);
    this.stopFollowerReaction = reaction(
      () => this.isLed,
      (isLed) => {
        this.previousPart = undefined;
        if (isLed) this.refreshCameraRectangle();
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

  /** Somebody else's view is shown. A follower whom nobody leads has one of its own. */
  get isLed(): boolean {
    return this.getCurrentMode() === ViewMode.Follower && this.model.getBroadcasterId() !== undefined;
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
    const path = this.model.scenes.currentPath;
    const isSamePage = compareStructural(path, this.previousPath);
    // Nobody has shown a view yet; or this member draws, and the paper is to lie still under the pen.
    if (!width || !height || (isSamePage && this.isPressed())) return;
    const view = { originX, originY, width, height };
    const part = shownPartOf(view, this.model.scene);
    const isNewView = !compareStructural(view, this.previousView);
    // There is no way from a view of one page to that of another, and the view comes after the page.
    const isJump = !isSamePage || (isNewView && !compareStructural(path, this.viewPath));
    this.previousPath = path;
    if (isNewView) [this.previousView, this.viewPath] = [view, path];
    // Who follows may have zoomed meanwhile.
    if (isSamePage && compareStructural(part, this.previousPart)) return;
    this.previousPart = part;
    const animationMode = isJump ? AnimationMode.Immediately : AnimationMode.Continuous;
    this.viewsHub.forEach((shown) => this.adapt(shown, part, animationMode));
  }

  /** At once, on a screen that has got another size, or whose user looked around while nobody could be told. */
  showSharedView(): void {
    this.previousPart = undefined;
    this.previousPath = undefined;
    this.refreshCameraRectangle();
  }

  release(): void {
    this.stopWatching();
    this.viewsHub.callbacks.off('onCreatedView', this.onCreatedView);
    this.stopFollowerReaction();
  }

  private readonly onCreatedView = (view: ViewImplement): void => {
    if (this.previousPart) this.adapt(view, this.previousPart);
  };

  private adapt(
    { mode, screen }: ViewImplement,
    part: ShownPart,
    animationMode = AnimationMode.Continuous,
  ): void {
    if (!FOLLOWING.includes(mode) || !screen.width || !screen.height) return;
    const { centerX, centerY } = cameraShowing(part, screen);
    const { width, height } = part.all;
    const [originX, originY] = [centerX - width / 2, centerY - height / 2];
    screen.adaptRectangle({ originX, originY, width, height, animationMode });
  }

  private stopWatching(): void {
    this.stopOverrideWatcher?.();
    this.stopOverrideWatcher = undefined;
  }
}
