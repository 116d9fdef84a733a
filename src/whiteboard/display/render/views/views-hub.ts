/*
 * Makes the views of one displayer, hands them the state they share and reports what happens to
 * them. State flows down: `onStateUpdate` passes a change on to the views or the plugin manager
 * that it concerns. Events flow up: each view gets three closures when it is made, and these end
 * in `changeWriter`, in `forget` or in a dispatch to `callbacks`. `writer` ties both directions
 * together, since cursor changes go to that view alone. A new view is registered and set up before
 * `onCreatedView` is sent, so listeners can already find it through `forEach`.
 */
import type { RurorozirEvent } from '../../engine/index';
import { CallbacksImplement } from './callbacks';
import type { CommonScreenContext, SlideDrawer } from './screen-context';
import { StateOwner } from './state-owner';
import { ViewImplement } from './view';
import type { ViewsContext, ViewsParams, ViewStateOptions } from './view-options';

export interface ViewsHubState extends CommonScreenContext {
  /** Screen input off. */
  disableRurorozirEvent: boolean;
  cursorClass: string | null;
  cursorStyle: string | null;
  playerState?: { isPlaying?: boolean; timestamp?: number };
}

export interface ViewsHubCallbacks {
  onCreatedView: [view: ViewImplement];
  onReleasedView: [view: ViewImplement];
  onWritableViewChanged: [view: ViewImplement | null];
  onWritableScreenChanged: [view: ViewImplement | null];
  onRurorozirEvent: [view: ViewImplement, event: RurorozirEvent];
}

/** Who hears of a replay's state. One that can't take all of it is told whether it plays. */
interface ReplayListener {
  setPlayerState?(state: { isPlaying?: boolean }): void;
  setPlayingState?(isPlaying: boolean): void;
}

/**
 * Has to match the fields that `commonContextOf` picks. A key left out here could change on its
 * own without reaching the views, and `satisfies` only rejects wrong names, not missing ones.
 */
const COMMON_KEYS = [
  'observerId',
  'forcePPTLandscape',
  'disalbeImageHit',
  'disableOthersSelectingBox',
] as const satisfies readonly (keyof CommonScreenContext)[];

/**
 * Copies the fields into a new frozen object, so the views share a snapshot that the hub replaces
 * and never edits.
 */
const commonContextOf = (state: CommonScreenContext): CommonScreenContext => {
  const { observerId, forcePPTLandscape, disalbeImageHit, disableOthersSelectingBox } = state;
  return Object.freeze({ observerId, forcePPTLandscape, disalbeImageHit, disableOthersSelectingBox });
};

/** All views of one displayer. At most one of them is writable. */
export class ViewsHub extends StateOwner<ViewsHubState> {
  readonly callbacks = new CallbacksImplement<ViewsHubCallbacks>();
  private readonly views = new Map<string, ViewImplement>();
  private commonScreenContext: CommonScreenContext;
  private writer: ViewImplement | null = null;
  /**
   * Counts up and is never reset, so ids aren't used twice: if view 1 is released, the next one is
   * still 2.
   */
  private lastId = 0;

  constructor(
    private readonly viewsParams: ViewsParams,
    state: ViewsHubState,
    private context: ViewsContext,
  ) {
    super(state);
    this.commonScreenContext = commonContextOf(state);
  }

  get writableView(): ViewImplement | null {
    return this.writer;
  }
  get dynamicPpt(): SlideDrawer | null {
    return this.context.dynamicPpt;
  }

  forEach(visit: (view: ViewImplement) => void): void {
    for (const view of this.views.values()) visit(view);
  }

  createView(viewState: ViewStateOptions = {}): ViewImplement {
    const { commonScreenContext, viewsParams, context } = this;
    const id = String(++this.lastId);
    const view: ViewImplement = new ViewImplement(
      { id, commonScreenContext, viewsParams, context },
      viewState,
      {
        onIsWriterChanged: (isWriter) => this.changeWriter(view, isWriter),
        onRelease: () => this.forget(view),
        onRurorozirEvent: (event: RurorozirEvent) =>
          this.callbacks.dispatch('onRurorozirEvent', (listener) => listener(view, event)),
      },
    );
    this.views.set(id, view);
    this.setUp(view);
    this.callbacks.dispatch('onCreatedView', (listener) => listener(view));
    return view;
  }

  /** A newer model was loaded: every screen is made anew. */
  updateContext(context: ViewsContext): void {
    // Set first, so that views created later and the next player state use the new context too.
    this.context = context;
    this.forEach((view) => {
      view.updateContext(context);
      this.setUp(view);
    });
    // The writer is still the same view, so listeners hear of a new screen and not of a new view.
    const { writer } = this;
    if (writer) this.callbacks.dispatch('onWritableScreenChanged', (listener) => listener(writer));
  }

  protected override onStateUpdate(partial: Partial<ViewsHubState>): void {
    // The snapshot is taken from `this.state`, since `partial` may hold just one of the fields.
    // The state must therefore be merged before this method runs.
    if (COMMON_KEYS.some((key) => key in partial)) {
      this.commonScreenContext = commonContextOf(this.state);
      this.forEach((view) => view.setCommonScreenContext(this.commonScreenContext));
    }
    // Undefined means not mentioned, while null is a value: `{ cursorClass: null }` is passed on
    // to the writer and leaves its style alone. With no writer the change isn't lost, as
    // `showCursor` reads the state once a view becomes writable.
    const { disableRurorozirEvent, cursorClass, cursorStyle, playerState } = partial;
    if (disableRurorozirEvent !== undefined)
      this.forEach((view) => view.updateDisableRurorozirEvent(disableRurorozirEvent));
    if (cursorClass !== undefined) this.writer?.updateCursorClass(cursorClass);
    if (cursorStyle !== undefined) this.writer?.updateCursorStyle(cursorStyle);
    if (playerState) this.updatePlayerState(playerState);
  }

  private updatePlayerState(state: NonNullable<ViewsHubState['playerState']>): void {
    const pluginManager: ReplayListener = this.context.pluginManager;
    // A manager without `setPlayerState` hears nothing of `{ timestamp: 5 }`, while `{ isPlaying:
    // false }` becomes `setPlayingState(false)`.
    if (pluginManager.setPlayerState) pluginManager.setPlayerState(state);
    else if (state.isPlaying !== undefined) pluginManager.setPlayingState?.(state.isPlaying);
  }

  /** The cursor is the tool's: only the view that draws has one. */
  private setUp(view: ViewImplement): void {
    view.updateDisableRurorozirEvent(this.state.disableRurorozirEvent);
    if (view === this.writer) this.showCursor(view);
  }

  private showCursor(view: ViewImplement): void {
    view.updateCursorClass(this.state.cursorClass);
    view.updateCursorStyle(this.state.cursorStyle);
  }

  /**
   * A second writer is refused before anything changes, so the present one has to give up the role
   * first. A view that isn't the writer gives up nothing, which keeps its report from taking the
   * role from the real one.
   */
  private changeWriter(view: ViewImplement, isWriter: boolean): void {
    if (isWriter) {
      if (this.writer && this.writer !== view)
        throw new Error("there is another view who's mode is Writable. it should be singleton");
      this.showCursor(view);
    } else {
      if (this.writer !== view) return;
      view.updateCursorClass(null);
      view.updateCursorStyle(null);
    }
    // Comes before the dispatch, because the listeners are given `this.writer` and may read
    // `writableView` as well.
    this.writer = isWriter ? view : null;
    for (const name of ['onWritableViewChanged', 'onWritableScreenChanged'] as const)
      this.callbacks.dispatch(name, (listener) => listener(this.writer));
  }

  private forget(view: ViewImplement): void {
    // Removed before the dispatch, so listeners no longer meet the view in `forEach`.
    this.views.delete(view.id);
    if (this.writer === view) this.writer = null;
    this.callbacks.dispatch('onReleasedView', (listener) => listener(view));
  }
}
