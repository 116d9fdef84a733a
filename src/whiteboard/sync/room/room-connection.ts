/*
 * Ties a displayer to the engine's vennor and turns what the vennor reports into room phases,
 * state changes and write permission. Connecting comes first: once the vennor has joined, the
 * library node is set up and the pipeline built, and getters such as the state throw until then.
 * Later phases arrive through the vennor's callbacks, which update the current phase, then the
 * input blocks, then the listeners. State changes flow from the pipeline to the slides, the cursor
 * and the undo stack before callers are told. Subclasses supply the hooks for views, keys and the
 * hand tool.
 */
import { askForMissingFiles } from '../../../base/missing-files';
import type { RurorozirEvent } from '../../display/index';
import type { DeviceType } from '../../primitives';
import {
  AdminObserverId,
  copy,
  VennorPhase,
  type LibraryNode,
  type Slice,
  type VennorCallbacks,
  type VennorImplement,
} from '../engine/index';
import { ApplianceNames } from '../model/appliances/appliance-names';
import type { ApplianceManager, Commit } from '../model/index';
import { ViewMode } from '../model/members/view-state';
import { UndoStack } from '../model/undo/undo-stack';
import { roomPhaseOf } from './connection-phase';
import { ConnectionReports } from './connection-reports';
import { DisplayerImplement, type RoomHooks } from './displayer/displayer';
import type { SceneStateRecord } from './displayer/scenes';
import type { StateTrigger } from './displayer/state-trigger';
import type { CustomInputImplement } from './input/custom-input';
import type { HeldLock } from './input/held-lock';
import { PencilOptions } from './input/pencil-options';
import type { ViewStateObserver } from './input/view-state-observer';
import { OwnMember } from './own-member';
import type { RoomCallbacks, RoomCallbackTable } from './room-callbacks';
import { RoomErrorLevel, userIdOf, type ConnectOptions, type RoomOptions } from './room-options';
import { isCutOff, RoomPhase } from './room-phase';
import { RoomPipeline } from './room-pipeline';
import type { RoomStateRecord } from './room-state';

/** A live room's tie to the whiteboard service: its phases, its state, and who may write. */
export abstract class RoomConnection extends DisplayerImplement<RoomCallbacks> {
  uuid = '';
  roomToken = '';
  protected readonly vennor: VennorImplement;
  protected readonly undoStack: UndoStack;
  /**
   * Written in onVennorPhase alone, so it can trail the vennor's own phase until that callback
   * runs.
   */
  private currentPhase = RoomPhase.Connecting;
  /**
   * The value last told to listeners, kept so that refreshSyncOperations speaks up on a change and
   * not on each call.
   */
  private isWriteBlocked = false;
  /** What has changed since callers were last told. */
  private untold: Partial<RoomStateRecord> = {};
  private areInputsDisabled: boolean;
  private isEraseImageDisabled: boolean;
  private deviceType!: DeviceType;
  private pencilOptions!: PencilOptions;
  /** None until the model is there. */
  private pipeline: RoomPipeline | undefined;
  protected readonly ownMember = new OwnMember();
  private readonly reports: ConnectionReports;

  constructor(
    protected readonly options: RoomOptions,
    callbacks: RoomCallbackTable,
  ) {
    super(options, callbacks);
    const { pilvoApp, logger, userPayload, libraryNodeFetcher } = options;
    this.areInputsDisabled = options.disableDeviceInputs;
    this.isEraseImageDisabled = options.disableEraseImage;
    // Has to exist before the vennor is created, because vennorCallbacks spreads the measurements
    // of these reports.
    this.reports = new ConnectionReports(options.committers);
    this.vennor = pilvoApp.createVennor({
      logger,
      userPayload,
      libraryNodeFetcher,
      callbacks: this.vennorCallbacks(),
    });
    this.undoStack = new UndoStack({
      // Looks the model up at the time of each undo or redo, since the stack is built before any
      // connection.
      execute: (steps) => this.applianceManager.execute(steps),
      onCanUndoStepsUpdate: (steps) =>
        void this.callbacks.dispatch('onCanUndoStepsUpdate', (listener) => listener(steps)),
      onCanRedoStepsUpdate: (steps) =>
        void this.callbacks.dispatch('onCanRedoStepsUpdate', (listener) => listener(steps)),
    });
  }

  get applianceManager(): ApplianceManager {
    return this.vennor.trigger as ApplianceManager;
  }
  get phase(): RoomPhase {
    return this.currentPhase;
  }
  get state(): RoomStateRecord {
    return this.stateTrigger.state;
  }
  get isWritable(): boolean {
    return this.vennor.isWritable;
  }
  /** True when writing is blocked; the name says otherwise, and stays. */
  get enableWriteNow(): boolean {
    return this.isWriteBlocked;
  }
  get session(): string | undefined {
    return this.vennor.session;
  }
  get slice(): Slice | undefined {
    return this.vennor.slice;
  }
  get customInput(): CustomInputImplement | undefined {
    return this.pipeline?.input.customInput;
  }

  /** Ms by which the shown board lags behind on purpose. */
  get timeDelay(): number {
    return this.vennor.timeDelay;
  }
  set timeDelay(ms: number) {
    this.vennor.timeDelay = ms;
  }

  get disableDeviceInputs(): boolean {
    return this.areInputsDisabled;
  }
  /**
   * Inputs count both for blocking events and for showing a cursor, so both are worked out again.
   */
  set disableDeviceInputs(disabled: boolean) {
    this.areInputsDisabled = disabled;
    this.refreshSyncOperations();
    this.refreshTool();
  }

  get disableEraseImage(): boolean {
    return this.isEraseImageDisabled;
  }
  set disableEraseImage(disabled: boolean) {
    this.isEraseImageDisabled = disabled;
    this.refreshTool();
  }

  /**
   * Joins, then builds the local side. The pencil options are made first because the pipeline
   * takes them, and the device type is kept because setWritable sends it again later. A failure in
   * either half is reported, logged and thrown on to the caller.
   */
  async connect(options: ConnectOptions): Promise<void> {
    this.reports.beginJoin();
    const { uuid, region, roomToken, deviceType, isWritable, signal } = options;
    this.addLogContext({ userId: userIdOf(options.userPayload) });
    Object.assign(this, { uuid, roomToken, deviceType });
    this.pencilOptions = new PencilOptions(options.enableDrawPoint, options.disableNewPencil, this.undoStack);
    try {
      const connected = await this.vennor.connect({
        uuid,
        region,
        roomToken,
        connectedPayload: deviceType,
        isWritable,
        signal,
      });
      // The session is read after the join; later sessions reach the log context through
      // onSessionChanged.
      this.addLogContext({ session: this.session });
      this.setupLibraryNode(connected.libraryNode);
      this.reports.joined(connected.statistics);
      this.logger.info('join room success');
    } catch (error) {
      this.reports.failedToJoin();
      this.logger.error('join room fail', error);
      // A board that could not be set up must not leave a member behind.
      if (this.vennor.phase === VennorPhase.Connected) await this.vennor.disconnect();
      throw error;
    }
  }

  async disconnect(): Promise<void> {
    // The phase turns to Disconnected through the vennor's callback, so a call after that rejects.
    if (this.phase === RoomPhase.Disconnected) throw new Error('room did disconnect');
    await this.vennor.disconnect();
  }

  /** Resolves when the service has agreed and this client's member has its tool and its view. */
  async setWritable(writable: boolean): Promise<void> {
    this.logger.info('set writable', writable);
    if (writable) {
      // Waits for the service first: the model gets this member's tool and view once writing is
      // allowed. The way back runs in the opposite order, with the local side finished before the
      // service is told.
      await this.vennor.setWritable(true, this.deviceType);
      this.becomeWritable();
    } else {
      // While the end of a press can still be written.
      this.cancelGesture();
      this.viewStateObserver.setReadonlyMode(true);
      await this.vennor.setWritable(false, '');
    }
  }

  /** Resolves when the service has answered whatever was written here before: what it refused is undone by then. */
  async untilAnswered(): Promise<void> {
    // Asks for the writability that the room already has, so nothing changes; what counts is that
    // the answer comes after those to earlier writes.
    await this.vennor.setWritable(this.isWritable, this.deviceType);
  }

  /** Shows the board as it was at a moment that a delayed picture shows. */
  syncBlockTimestamp(timestamp: number): void {
    // A picture taken 3000 ms ago gives a delay of 3000. A timestamp ahead of this clock would
    // give a negative one and is held at 0.
    this.timeDelay = Math.max(0, Date.now() - timestamp);
  }

  assertRoomIsConnected(): void {
    if (this.phase !== RoomPhase.Connected)
      throw new Error(`you can only call it when room is connected. the phase of room is ${this.phase}`);
  }

  /** Whether a write may go on. */
  isRoomEnableModify(): boolean {
    // Comes before the check for writing, so a room that is not connected throws even at the Warn
    // level. A level left out counts as throwing: Warn alone leads to a logged refusal and false.
    this.assertRoomIsConnected();
    if (this.isWritable) return true;
    const refusal = 'you can only call it when room is writable';
    if (this.options.rejectWhenReadonlyErrorLevel !== RoomErrorLevel.Warn) throw new Error(refusal);
    this.logger.warn(refusal);
    return false;
  }

  /**
   * Called when the vennor reports that it is disconnected. The pipeline is released but stays in
   * its field, so the getters that go through it still find one afterwards.
   */
  override dispose(): void {
    super.dispose();
    this.pipeline?.release();
    this.reports.dispose();
  }

  /** What the views call of the room. */
  protected abstract roomHooks(): RoomHooks;
  protected abstract onKeyPressed(event: RurorozirEvent): void;
  protected abstract onReceivedHandMouseEvent(event: RurorozirEvent): void;

  protected get viewStateObserver(): ViewStateObserver {
    return this.joinedPipeline.input.viewStateObserver;
  }
  protected get heldLock(): HeldLock {
    return this.joinedPipeline.input.heldLock;
  }
  protected get stateTrigger(): StateTrigger<RoomStateRecord> {
    return this.joinedPipeline.stateTrigger;
  }

  /**
   * Null stands for a change that left nothing to undo, and the stack is not touched.
   */
  protected commit(committer: Commit | null): void {
    if (committer) this.undoStack.commit(committer);
  }

  /**
   * Undo goes by the path of the shown page, so the stack must learn of each page change, whoever
   * made it.
   */
  protected followPage(sceneState: SceneStateRecord): void {
    this.undoStack.setCurrentScenePath(sceneState.scenePath);
    this.fetchNextPptSlideIfNeeded(sceneState);
  }

  protected shareCamera(): void {
    this.pipeline?.cameraSharing.share();
  }

  /** Ends a stroke in progress where it is. */
  protected cancelGesture(): void {
    this.viewsHub?.writableView?.cancelCurrentContinuityEvent();
  }

  /** The cursor shows the tool, and images can be kept from the eraser. */
  protected refreshTool(): void {
    // Permission or input changes can call this before the join is complete, when there is no tool
    // to read yet.
    if (!this.pipeline) return;
    const tool = this.applianceManager.getMemberState().currentApplianceName;
    const hasCursor = this.isWritable && !this.disableDeviceInputs;
    // Without writing or device inputs the class is null and no tool cursor shows. Image hits are
    // off just while the eraser is the current tool and erasing images is disabled; any other tool
    // can still hit them.
    this.hubState.putState({
      cursorClass: hasCursor ? `cursor-${tool}` : null,
      disalbeImageHit: this.disableEraseImage && tool === ApplianceNames.eraser,
    });
  }

  /** The model can be changed right now. */
  protected get canWrite(): boolean {
    // Asks the vennor itself, as the room's phase is updated later, in a callback.
    return this.vennor.phase === VennorPhase.Connected && this.isWritable;
  }

  /**
   * Guards the getters for state, view and lock, which would otherwise fail on undefined with a
   * less telling error.
   */
  private get joinedPipeline(): RoomPipeline {
    if (!this.pipeline) throw new Error('the room has no state before it is connected');
    return this.pipeline;
  }

  private addLogContext(fields: Record<string, string | undefined>): void {
    this.logger.context = { ...this.logger.context, ...fields };
  }

  /**
   * Prepares the board once the vennor has joined. The order matters: the pipeline takes the views
   * hub without a check, and the state can't be read before the pipeline is there. Blocks and
   * cursor come after the member is known, because they depend on both.
   */
  private setupLibraryNode(libraryNode: LibraryNode): void {
    this.updateLibraryNode(libraryNode, {
      ...this.roomHooks(),
      onScreenSizeUpdated: () => this.pipeline?.cameraSharing.onScreenSizeUpdated(),
    });
    this.pipeline = this.createPipeline();
    const { sceneState, globalState } = this.state;
    this.invisiblePluginNode.isWatching = true;
    this.dynamicPpt?.setGlobalState(globalState);
    this.undoStack.setCurrentScenePath(sceneState.scenePath);
    if (this.isWritable) {
      // An id that the vennor reported before the pipeline existed was ignored by
      // onSelfUserIdUpdate, so it is picked up here.
      this.takeUserId(this.vennor.selfUserId);
      this.pencilOptions.becomeWritable(this.applianceManager);
    } else this.viewStateObserver.setReadonlyMode(true);
    this.refreshSyncOperations();
    this.refreshTool();
    this.fetchNextPptSlideIfNeeded(sceneState);
  }

  private createPipeline(): RoomPipeline {
    return new RoomPipeline({
      ...this.options,
      model: this.applianceManager,
      viewsHub: this.viewsHub!,
      cameraObserver: this.cameraObserver,
      pencilOptions: this.pencilOptions,
      bezierCurvePainter: this.bezierCurvePainter,
      eraserRadiusCursor: this.eraserRadiusCursor,
      // These are functions and not values because phase, permission and member id change while
      // the same pipeline lives on.
      isConnected: () => this.phase === RoomPhase.Connected,
      canWrite: () => this.canWrite,
      memberId: () => this.vennor.selfUserId,
      onKeyPressed: (event) => this.onKeyPressed(event),
      onReceivedHandMouseEvent: (event) => this.onReceivedHandMouseEvent(event),
      onCommit: (committer) => this.commit(committer),
      onStateChanged: (changed) => this.onStateChanged(changed),
    });
  }

  /**
   * The room's own followers come first, so slides, cursor and undo already fit the new state when
   * a listener acts on it.
   */
  private onStateChanged(changed: Partial<RoomStateRecord>): void {
    const { globalState, memberState, sceneState } = changed;
    if (globalState) this.dynamicPpt?.setGlobalState(copy(globalState));
    if (memberState) this.refreshTool();
    if (sceneState) this.followPage(sceneState);
    // Later values replace earlier ones of the same key. A tool change and then a page change
    // during a reconnection become one record with memberState and sceneState.
    this.untold = { ...this.untold, ...changed };
    this.tellStateChanges();
  }

  /** Callers answer a change with calls of their own, so a reconnection is complete before they hear. */
  private tellStateChanges(): void {
    const changed = this.untold;
    if (this.phase !== RoomPhase.Connected || !Object.keys(changed).length) return;
    // Emptied before the listeners run: one that changes the state comes back here, and would
    // otherwise be told the same changes again.
    this.untold = {};
    this.callbacks.dispatch('onRoomStateChanged', (listener) => listener(changed));
  }

  private becomeWritable(): void {
    // Permission may have changed again while the service was being asked.
    if (!this.isWritable) return;
    const { applianceManager: model, viewStateObserver } = this;
    this.pencilOptions.becomeWritable(model);
    const mode = viewStateObserver.getCurrentMode();
    const { mode: shared } = model.getViewState();
    // The mode chosen while read-only is written to the shared view state. With Freedom here and
    // Follower shared, Freedom is written; a shared Broadcaster is left alone, and equal modes
    // need no write.
    if (shared !== ViewMode.Broadcaster && shared !== mode)
      this.stateTrigger.activeUpdate(() => model.setViewState({ mode }));
    viewStateObserver.setReadonlyMode(false);
    this.shareCamera();
  }

  /**
   * Without an id this client is no member: the views then observe as AdminObserverId, and
   * ownMember is not touched.
   */
  private takeUserId(id: number | undefined): void {
    if (id !== undefined) this.ownMember.enter(id, this.applianceManager);
    const observerId = id ?? AdminObserverId;
    this.hubState.putState({ observerId });
    this.dynamicPpt?.updateObserverId(observerId);
    this.refreshTool();
    this.refreshSyncOperations();
  }

  /**
   * Handles each phase in a fixed order. The new phase is stored before the line is handled, since
   * the steps after it read it, and the state changes held back come last, after onPhaseChanged.
   */
  private onVennorPhase(vennorPhase: VennorPhase): void {
    this.logger.info('change room phase to', vennorPhase);
    if (vennorPhase === VennorPhase.Disconnected) this.dispose();
    const phase = roomPhaseOf(vennorPhase);
    // Compared before the field is overwritten. A vennor phase that maps to the phase the room
    // already has is still handled, but listeners don't hear of it.
    const isNew = phase !== this.currentPhase;
    this.currentPhase = phase;
    if (phase === RoomPhase.Reconnecting) this.loseLine();
    if (phase === RoomPhase.Connected) this.findLine();
    this.refreshSyncOperations();
    if (isNew) this.callbacks.dispatch('onPhaseChanged', (listener) => listener(phase));
    this.tellStateChanges();
  }

  private loseLine(): void {
    this.reports.lostLine();
    // Keeps the view mode of a writable member, which ownMember takes before findLine is called on
    // it.
    if (this.pipeline && this.isWritable) this.ownMember.loseLine(this.viewStateObserver.getCurrentMode());
  }

  /**
   * Also runs on the first connection, when the pipeline may not be built yet; input and view are
   * then skipped and setupLibraryNode does its part later.
   */
  protected findLine(): void {
    this.reports.foundLine();
    askForMissingFiles();
    this.ownMember.findLine();
    this.pipeline?.input.resume();
    // A view that is led may have missed moves while the line was gone, so it goes to the shared
    // view at once.
    if (this.pipeline && this.viewStateObserver.isLed) this.viewStateObserver.showSharedView();
    this.shareCamera();
  }

  /** While nothing can be written, nothing may be drawn. */
  private refreshSyncOperations(): void {
    // Two separate answers: a connected, writable room with device inputs disabled stops input
    // events, yet is not write-blocked, so onEnableWriteNowChanged stays quiet.
    const isBlocked = !this.isWritable || isCutOff(this.phase);
    const disableRurorozirEvent = isBlocked || this.disableDeviceInputs;
    // Nobody will hear of the key's end.
    if (disableRurorozirEvent) this.pipeline?.input.heldLock.letGo();
    // After the end the hub is left alone, as dispose has already run by then.
    if (this.hasLibraryNode && this.phase !== RoomPhase.Disconnected) {
      this.hubState.putState({ disableRurorozirEvent });
      this.dynamicPpt?.setDisableInteractive(disableRurorozirEvent);
    }
    if (isBlocked === this.isWriteBlocked) return;
    // Stored before the dispatch, so a listener that reads enableWriteNow gets the value it was
    // just told.
    this.isWriteBlocked = isBlocked;
    this.callbacks.dispatch('onEnableWriteNowChanged', (listener) => listener(isBlocked));
  }

  private onModified(): void {
    if (this.phase !== RoomPhase.Connected || !this.pipeline) return;
    // A led view follows the shared camera, so it is refreshed after a change to the model; a view
    // of its own stays where it is.
    if (this.viewStateObserver.isLed) this.viewStateObserver.refreshCameraRectangle();
  }

  private onDisconnectWithError(error: Error): void {
    this.reports.ended();
    // The dispatch tells whether anyone listened; an error that nobody heard goes to the log.
    const heard = this.callbacks.dispatch('onDisconnectWithError', (listener) => listener(error));
    if (!heard) this.logger.error(error);
  }

  private vennorCallbacks(): VennorCallbacks {
    const { callbacks } = this;
    return {
      ...this.reports.measurements,
      onPhaseChanged: (phase) => this.onVennorPhase(phase),
      onDisconnectWithError: (error) => this.onDisconnectWithError(error),
      onModified: () => this.onModified(),
      // Ignored until the pipeline is there, because taking an id needs the model and the views;
      // setupLibraryNode catches up on it.
      onSelfUserIdUpdate: (id) => this.pipeline && this.takeUserId(id),
      onSessionChanged: (session) => this.addLogContext({ session }),
      onEventFire: (event) => this.fireVennorEvent(event),
      onKickedWithReason: (reason) =>
        void callbacks.dispatch('onKickedWithReason', (listener) => listener(reason)),
      onCatchErrorWhenAppendFrame: (frame, error) =>
        void callbacks.dispatch('onCatchErrorWhenAppendFrame', (listener) => listener(frame, error)),
      onSliceChanged: (slice) => void callbacks.dispatch('onSliceChanged', (listener) => listener(slice)),
    };
  }
}
