/*
 * Plays a recorded room by turning the reports of a reconstructor into player state, hub state and
 * callbacks. `setupReconstructor` has to resolve before the controls are used, since they and most
 * getters read the reconstructor it stores. Control then goes down through `play`, `pause` and the
 * seeks, while data comes back through the table built by `reconstructorCallbacks`: the library
 * node sets up the board, phases are mapped and deduplicated, and changes of the model move the
 * recorded cameras. A report of the stopped phase makes the player dispose itself.
 */
import type { PluginOperator, ViewsHubState, WrappedComponent } from '../../../display/index';
import {
  copy,
  EventPhase,
  getEventWithDescription,
  type LibraryNode,
  type PilvoApp,
  type ReplayRange,
  type Slice,
} from '../../engine/index';
import {
  ReconstructorPhase,
  type Reconstructor,
  type ReconstructorCallbacks,
} from '../../engine/replay/reconstructor';
import type { ApplianceManager, MemberStateRecord } from '../../model/index';
import { providePlayer } from '../displayer/consumers';
import { DisplayerImplement, type DisplayerOptions } from '../displayer/displayer';
import { StateTrigger } from '../displayer/state-trigger';
import { libraryNodeFetcher } from '../library-node';
import { memberRecordOf } from '../room-state';
import { ObserverMode, PlayerPhase, type PlayerStateRecord } from './player-state';
import { RecordedView } from './recorded-view';
import type { PlayerCallbacks, PlayerCallbackTable } from './replay-options';

/** Until then every slide was drawn lying, and its ink belongs on that shape. */
const LANDSCAPE_ONLY_UNTIL = Date.parse('2019-06-23T00:00:00Z');

/**
 * Seeking is shown as Buffering, so when the reconstructor goes from one to the other the player's
 * phase stays the same and `onPhaseChanged` is not told.
 */
const PHASES: Record<ReconstructorPhase, PlayerPhase> = {
  [ReconstructorPhase.WaitingFirstFrame]: PlayerPhase.WaitingFirstFrame,
  [ReconstructorPhase.Playing]: PlayerPhase.Playing,
  [ReconstructorPhase.Pause]: PlayerPhase.Pause,
  [ReconstructorPhase.Stopped]: PlayerPhase.Stopped,
  [ReconstructorPhase.Ended]: PlayerPhase.Ended,
  [ReconstructorPhase.Buffering]: PlayerPhase.Buffering,
  [ReconstructorPhase.Seeking]: PlayerPhase.Buffering,
};

/**
 * To be tested with the reconstructor's phase, not the player's: Seeking is left out here although
 * it maps to Buffering, which is in. A seek made before the first frame therefore doesn't count as
 * having one.
 */
const HAS_FRAME = new Set([
  ReconstructorPhase.Playing,
  ReconstructorPhase.Pause,
  ReconstructorPhase.Buffering,
  ReconstructorPhase.Ended,
]);

/**
 * The old name is taken out, so the base class never sees it. When both names are given the old
 * one wins, because it is spread last.
 */
function withoutOldNames({ onScheduleTimeChanged, ...callbacks }: PlayerCallbackTable): PlayerCallbackTable {
  if (!onScheduleTimeChanged) return callbacks;
  console.warn('onScheduleTimeChanged was deprecated. please replace it with onProgressTimeChanged');
  return { ...callbacks, onProgressTimeChanged: onScheduleTimeChanged };
}

/**
 * A recorded room:
 *
 *     const player = await sdk.replayRoom({ room, roomToken }, { onProgressTimeChanged });
 *     player.bindHtmlElement(element);
 *     player.play();
 *
 * It has a board, and a state, from the first `play` or seek on: see `onLoadFirstFrame`. Times are ms.
 */
export class PlayerImplement extends DisplayerImplement<PlayerCallbacks> {
  /**
   * Unset until `setupReconstructor` has resolved, whatever the `!` says: getters that go through
   * it throw before that.
   */
  private reconstructor!: Reconstructor;
  /**
   * Undefined until a first phase is mapped, so that first one always counts as a change.
   */
  private currentPhase!: PlayerPhase;
  /**
   * Goes to true once and never back, which keeps `onLoadFirstFrame` to a single call even after
   * later seeks.
   */
  private hasFirstFrame = false;
  /**
   * Made by the first reader of `state` or by `setupLibraryNode`, whichever comes first; both use
   * `??=`, so there is one for the player's whole life.
   */
  private stateTrigger: StateTrigger<PlayerStateRecord> | undefined;
  private readonly recordedView = new RecordedView();

  constructor(options: DisplayerOptions, callbacks: PlayerCallbackTable) {
    super(options, withoutOldNames(callbacks));
    this.hubState.putState({ disableRurorozirEvent: true });
  }

  static covertPhase(phase: ReconstructorPhase): PlayerPhase {
    return PHASES[phase];
  }

  get applianceManager(): ApplianceManager {
    return this.reconstructor.trigger as ApplianceManager;
  }
  get phase(): PlayerPhase {
    return this.currentPhase;
  }
  get state(): PlayerStateRecord {
    return (this.stateTrigger ??= this.createStateTrigger(this.applianceManager)).state;
  }
  get observerMode(): ObserverMode {
    return this.recordedView.mode;
  }
  get roomUUID(): string {
    return this.reconstructor.roomUUID;
  }
  get isPlayable(): boolean {
    return this.reconstructor.isPlayable;
  }
  get progressTime(): number {
    return this.reconstructor.progressTime;
  }
  get timeDuration(): number {
    return this.reconstructor.duration;
  }
  get framesCount(): number {
    return this.reconstructor.framesCount;
  }
  /** On the service's clock; `progressTime` counts from here. */
  get beginTimestamp(): number {
    return this.reconstructor.beginTimestamp;
  }
  /** @deprecated Use `progressTime`. */
  get scheduleTime(): number {
    console.warn('scheduleTime was deprecated. please replace it with progressTime');
    return this.progressTime;
  }

  /**
   * A failure is logged and thrown again, so the caller's promise rejects and `reconstructor`
   * stays unset.
   */
  async setupReconstructor({ pilvoApp, ...range }: ReplayRange & { pilvoApp: PilvoApp }): Promise<void> {
    const { logger } = this;
    try {
      const callbacks = this.reconstructorCallbacks();
      this.reconstructor = await pilvoApp.createReconstructor(range, {
        logger,
        libraryNodeFetcher,
        callbacks,
      });
    } catch (error) {
      logger.error('setup player fail', error);
      throw error;
    }
    // Takes over the phase the reconstructor already has without telling `onPhaseChanged`. A later
    // report of the same phase is then no change.
    this.updatePhaseByReconstructorPhase(this.reconstructor.phase);
    logger.info('setup player success');
    // Needs the reconstructor for the ids, so it comes last. `onSliceChanged` later replaces only
    // the slice.
    logger.context = { ...logger.context, uuid: this.roomUUID, slice: this.reconstructor.slice.uuid };
  }

  play(): void {
    this.assertRunning();
    this.reconstructor.play();
  }

  pause(): void {
    this.assertRunning();
    this.reconstructor.pause();
  }

  /** For good. */
  stop(): void {
    // Also throws when the replay was stopped by an error, since the phase is then Stopped as
    // well.
    if (this.phase === PlayerPhase.Stopped) throw new Error('player did stop');
    // Only asks for the stop. Disposal follows in `onReconstructorPhase`, when the reconstructor
    // reports the phase.
    this.reconstructor.stop();
  }

  seekToProgressTime(ms: number): void {
    this.assertRunning();
    this.reconstructor.seekToProgressTime(ms);
  }

  /** @deprecated Use `seekToProgressTime`. */
  seekToScheduleTime(ms: number): void {
    console.warn('seekToScheduleTime was deprecated. please replace it with seekToProgressTime');
    this.seekToProgressTime(ms);
  }

  setObserverMode(mode: ObserverMode): void {
    // The mode is part of the player's state, so once there is a trigger the change has to run
    // inside its `activeUpdate`; before that the mode is simply set.
    const change = () => void (this.recordedView.mode = mode);
    if (this.stateTrigger) this.stateTrigger.activeUpdate(change);
    else change();
  }

  /**
   * Hands out a copy, so a caller can change the result without touching the model. An unknown id
   * throws instead of giving undefined.
   */
  memberState(memberId: number): MemberStateRecord {
    const state = this.applianceManager.getMemberState(memberId);
    if (!state) throw new Error(`there is no member ${memberId}`);
    return copy(state);
  }

  /**
   * Runs from the stopped phase or from the owner. The trigger can be missing here, when the
   * replay ends before a library node came.
   */
  override dispose(): void {
    super.dispose();
    this.recordedView.release();
    this.stateTrigger?.dispose();
  }

  protected override createWrappedComponents(): readonly WrappedComponent[] {
    return [...super.createWrappedComponents(), providePlayer(this)];
  }

  /** Films on the board go by the clock of the lesson. */
  protected override createPluginOperator(): PluginOperator {
    // With a begin of 1,000,000 and a progress of 5,000 the clock reads 1,005,000, and it stands
    // still while the progress does.
    return { ...super.createPluginOperator(), now: () => this.beginTimestamp + this.progressTime };
  }

  private assertRunning(): void {
    if (this.phase === PlayerPhase.Stopped)
      throw new Error('you cannot call it when phase of player is stopped');
  }

  private reconstructorCallbacks(): ReconstructorCallbacks {
    return {
      onLibraryNode: (libraryNode) => this.setupLibraryNode(libraryNode),
      onPhaseChanged: (phase) => this.onReconstructorPhase(phase),
      onSliceChanged: (slice) => this.onSliceChanged(slice),
      onModified: () => this.recordedView.follow(),
      onEventFire: (event) => this.fireVennorEvent(getEventWithDescription(event, EventPhase.Dispatched)),
      // It failed in the lesson too, and was skipped there as well.
      onCatchErrorWhenAppendFrame: ({ f }, error) => this.logger.warn(`frame ${f} was skipped:`, error),
      // A jump leaves out the steps in between, so besides the cameras the dynamic slides are
      // shown from the whole global state at the new time, as a copy.
      onJumped: () => {
        this.recordedView.follow();
        this.dynamicPpt?.showAnew(copy(this.applianceManager.getGlobalState()));
      },
      // The hub gets the time first, so a listener that looks at the hub's state finds the time it
      // was told.
      onProgressTimeChanged: (timestamp) => {
        this.putPlayerState({ timestamp });
        this.tell('onProgressTimeChanged', timestamp);
      },
      onStoppedWithError: (error) => {
        this.logger.error('player stopped:', error);
        this.tell('onStoppedWithError', error);
      },
    };
  }

  /** A listener that throws must not stop the replay half way through a step. */
  private tell<Name extends keyof PlayerCallbacks>(name: Name, ...args: PlayerCallbacks[Name]): void {
    // Caught around each listener, so the error never gets back into `dispatch`.
    this.callbacks.dispatch(name, (listener) => {
      try {
        (listener as (...all: unknown[]) => void)(...args);
      } catch (error) {
        this.logger.error(`a listener of ${name} failed:`, error);
      }
    });
  }

  private setupLibraryNode(libraryNode: LibraryNode): void {
    // Has to come first: the lines below work on the board, and `viewsHub!` counts on the hub
    // being there.
    this.updateLibraryNode(libraryNode, {
      disableOperations: true,
      willHideSelfCursor: false,
      onScreenSizeUpdated: () => this.recordedView.fitAnew(),
    });
    this.dynamicPpt?.setDisableInteractive(true);
    // The slides start paused; `onReconstructorPhase` lets them go when the phase becomes Playing.
    this.dynamicPpt?.replayPasue(true);
    this.recordedView.attach(this.viewsHub!, this.applianceManager);
    this.stateTrigger ??= this.createStateTrigger(this.applianceManager);
  }

  private createStateTrigger(model: ApplianceManager): StateTrigger<PlayerStateRecord> {
    return new StateTrigger<PlayerStateRecord>({
      ...this.displayerOptions,
      getters: {
        observerMode: () => this.observerMode,
        globalState: () => model.getGlobalState(),
        roomMembers: () => model.getMemberDisplayers().map(memberRecordOf),
        sceneState: () => this.getCurrentSceneState(),
        cameraState: () => this.cameraObserver.cameraState,
      },
      // The camera is the viewer's own only in Freedom. In Directory it follows the recording, so
      // its changes are not counted as the viewer's.
      isOwn: (key) =>
        key === 'observerMode' || (key === 'cameraState' && this.observerMode === ObserverMode.Freedom),
      onStateChanged: (changed) => this.onStateChanged(changed),
    });
  }

  /**
   * `changed` holds just the keys that changed, hence the checks. The slides are brought up to
   * date before the listeners hear of it.
   */
  private onStateChanged(changed: Partial<PlayerStateRecord>): void {
    const { globalState, sceneState } = changed;
    if (globalState) this.dynamicPpt?.setGlobalState(copy(globalState));
    if (sceneState) this.fetchNextPptSlideIfNeeded(sceneState);
    this.tell('onPlayerStateChanged', changed);
  }

  private onReconstructorPhase(reported: ReconstructorPhase): void {
    // Worked out before the flag is set below, and kept, because it is needed again after the
    // phase has been told.
    const isFirstFrame = !this.hasFirstFrame && HAS_FRAME.has(reported);
    if (isFirstFrame) {
      this.hasFirstFrame = true;
      this.fetchNextPptSlideIfNeeded(this.getCurrentSceneState());
    }
    if (this.updatePhaseByReconstructorPhase(reported)) {
      const { phase } = this;
      this.logger.info('change player phase to', phase);
      // Anything but Playing holds the slides, Buffering included, so they can't run ahead of the
      // board.
      this.dynamicPpt?.replayPasue(phase !== PlayerPhase.Playing);
      // Also after an error, when `stop` can't be called any more.
      if (phase === PlayerPhase.Stopped) this.dispose();
      // For Stopped this comes after `dispose`, so listeners then get a player that is already
      // taken down.
      this.tell('onPhaseChanged', phase);
    }
    // Outside the branch above because the first frame can come without a change of phase: Seeking
    // followed by Buffering is Buffering twice for the player, yet only the second has a frame.
    // When both happen, `onPhaseChanged` is told first.
    if (isFirstFrame) this.tell('onLoadFirstFrame');
    // Set at every report, changed phase or not. Buffering turns watching off, and turning it on
    // again compares all kinds with the model at once, which catches up on what a seek changed.
    this.invisiblePluginNode.isWatching =
      this.phase === PlayerPhase.Playing || this.phase === PlayerPhase.Pause;
  }

  /** Whether the player's phase has changed. */
  private updatePhaseByReconstructorPhase(reported: ReconstructorPhase): boolean {
    const phase = PlayerImplement.covertPhase(reported);
    if (phase === this.currentPhase) return false;
    this.currentPhase = phase;
    this.putPlayerState({ isPlaying: phase === PlayerPhase.Playing });
    return true;
  }

  private onSliceChanged({ uuid, beginTimestamp }: Slice): void {
    this.logger.context = { ...this.logger.context, slice: uuid };
    // The limit itself is outside: a slice begun 1 ms before it is forced to landscape, one begun
    // exactly at it is not.
    this.hubState.putState({ forcePPTLandscape: beginTimestamp < LANDSCAPE_ONLY_UNTIL });
    this.tell('onSliceChanged', uuid);
  }

  /**
   * Merges, because callers give one field at a time: `isPlaying: true` followed by `timestamp:
   * 5000` leaves both in place. Spreading an undefined `playerState` is fine, so the first call
   * needs no special case.
   */
  private putPlayerState(partial: ViewsHubState['playerState']): void {
    this.hubState.putState({ playerState: { ...this.hubState.state.playerState, ...partial } });
  }
}
