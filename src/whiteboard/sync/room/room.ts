import { createElement, type ReactNode } from 'react';
import {
  basePixelWidth,
  CursorNames,
  FloatBar,
  FloatBarDelegateContext,
  RurorozirEventKind as Kind,
  TextareaHubImplement,
  type FloatBarDelegate,
  type PluginOperator,
  type RurorozirEvent,
  type WrappedComponent,
} from '../../display/index';
import type { Rectangle } from '../../primitives';
import { copy } from '../engine/index';
import type {
  Commit,
  ComponentSnapshot,
  ImageInformation,
  MemberStateRecord,
  PluginChange,
  PluginDescription,
  TextareaBox,
} from '../model/index';
import { CustomEventsQueue } from './custom-events-queue';
import { provideRoom } from './displayer/consumers';
import type { RoomHooks } from './displayer/displayer';
import { handOut } from './displayer/live-view';
import { HotKeyTable, isForPage, KeyboardKind, TOOL_COMMANDS, type HotKeyCommand } from './hot-keys';
import type { Attributes, InvisiblePlugin, InvisiblePluginClass } from './plugins/invisible-plugin';
import type { RoomCallbackTable } from './room-callbacks';
import type { RoomOptions } from './room-options';
import { RoomPages } from './room-pages';
import { RoomPhase } from './room-phase';

/** Pixels by which a copy lies beside the middle of what is seen at most, so that two copies can be seen. */
const COPY_OFFSET_PX = 12;

/** Identifier of a plugin that wasn't inserted. */
const NO_IDENTIFIER = '';

const HAND_DOWN = [Kind.MouseDown, Kind.SortedTouchStart];
const HAND_UP = [Kind.MouseUp, Kind.SortedTouchEnd, Kind.SortedTouchCancel];

/** A live whiteboard room, as `joinRoom` gives it. */
export class RoomImplement extends RoomPages {
  private copyBuffer: ComponentSnapshot | null = null;
  /** What was typed while the line was lost; who may not write any more has nothing to add. */
  private heldText: [box: TextareaBox, identifier: string, hasText: boolean] | undefined;
  private readonly hotKeyTable: HotKeyTable;
  private readonly textareaHub = new TextareaHubImplement();
  private readonly customEvents = new CustomEventsQueue(
    this.logger,
    () => this.phase === RoomPhase.Connected,
    (event, payload) => this.vennor.dispatch(event, payload),
  );

  constructor(options: RoomOptions, callbacks: RoomCallbackTable) {
    super(options, callbacks);
    this.hotKeyTable = new HotKeyTable(options.hotKeys);
  }

  get canUndoSteps(): number {
    return this.undoStack.canUndoSteps;
  }
  get canRedoSteps(): number {
    return this.undoStack.canRedoSteps;
  }

  /** While true, nothing that this member does can be undone, and nothing is: earlier steps wait. */
  get disableSerialization(): boolean {
    return this.phase !== RoomPhase.Connected || !this.applianceManager.enableExecute;
  }
  set disableSerialization(disabled: boolean) {
    if (!this.isRoomEnableModify()) return;
    this.applianceManager.setEnableExecute(!disabled);
    if (disabled) this.copyBuffer = null;
  }

  setMemberState(partial: Partial<MemberStateRecord>): MemberStateRecord {
    if (!this.isRoomEnableModify()) return this.state.memberState;
    if (partial.currentApplianceName) this.cancelGesture();
    const change = () =>
      this.stateTrigger.activeUpdate(() => this.applianceManager.setMemberStateWithCommitter(partial));
    const isNewTool = partial.currentApplianceName !== undefined;
    const { memberState, committer } = isNewTool ? this.heldLock.handOver(change) : change();
    this.commit(committer);
    this.ownMember.remember(memberState);
    this.refreshTool();
    return copy(memberState);
  }

  memberState(memberId: number): MemberStateRecord {
    const state = this.applianceManager.getMemberState(memberId);
    if (!state) throw new Error(`there is no member ${memberId}`);
    return copy(state);
  }

  dispatchVennorEvent(event: string, payload: unknown): void {
    if (this.isRoomEnableModify()) this.customEvents.push(event, payload);
  }

  undo(): number {
    if (!this.isRoomEnableModify()) return this.canUndoSteps;
    if (this.applianceManager.hasEditingTextarea()) this.endTyping();
    if (this.applianceManager.enableExecute) this.undoStack.undo();
    return this.canUndoSteps;
  }

  redo(): number {
    if (this.isRoomEnableModify() && this.applianceManager.enableExecute) this.undoStack.redo();
    return this.canRedoSteps;
  }

  delete(): void {
    this.edit(() => this.applianceManager.delete());
  }

  duplicate(): void {
    this.edit(() => this.applianceManager.duplicate(this.randomOffset(), this.randomOffset()));
  }

  copy(): void {
    if (this.isRoomEnableModify()) this.copyBuffer = this.applianceManager.copy();
  }

  paste(): void {
    const { copyBuffer } = this;
    this.edit(
      () => copyBuffer && this.applianceManager.paste(copyBuffer, this.randomOffset(), this.randomOffset()),
    );
  }

  insertImage(image: ImageInformation): void {
    if (this.isRoomEnableModify()) this.applianceManager.insertImage(image);
  }

  completeImageUpload(uuid: string, src: string): void {
    if (!this.isRoomEnableModify()) return;
    // First: the image may have been undone meanwhile, and then the model doesn't find it.
    this.undoStack.onImageUploaded(uuid, src);
    this.applianceManager.completeImageUpload(uuid, src);
  }

  lockImage(uuid: string, locked: boolean): void {
    if (this.isRoomEnableModify()) this.applianceManager.lockImage(uuid, locked);
  }

  createInvisiblePlugin(pluginClass: InvisiblePluginClass, attributes: Attributes): Promise<InvisiblePlugin> {
    return this.invisiblePluginNode.create(pluginClass, attributes);
  }

  getInvisiblePlugin(kind: string): InvisiblePlugin | null {
    return this.invisiblePluginNode.get(kind);
  }

  insertPlugin(kind: string, description: PluginDescription): string {
    if (!this.isRoomEnableModify()) return NO_IDENTIFIER;
    const attributes = this.assignAttributes(kind, description.attributes);
    return this.applianceManager.insertPlugin(kind, { ...description, attributes }).identifier;
  }

  removePlugin(identifier: string): boolean {
    return this.isRoomEnableModify() && this.applianceManager.removePlugin(identifier);
  }

  updatePlugin(identifier: string, description: PluginChange): boolean {
    return this.isRoomEnableModify() && this.applianceManager.updatePlugin(identifier, description);
  }

  getPluginAttributes(identifier: string): Record<string, unknown> | undefined {
    this.assertRoomIsConnected();
    return handOut(() => this.applianceManager.getPlugin(identifier)?.attributes, this.useObservableState);
  }

  getPluginRectangle(identifier: string): Rectangle | undefined {
    this.assertRoomIsConnected();
    const plugin = this.applianceManager.getPlugin(identifier);
    if (!plugin) return undefined;
    const { originX, originY, width, height } = plugin;
    return { originX, originY, width, height };
  }

  override dispose(): void {
    super.dispose();
    this.customEvents.dispose();
  }

  protected override findLine(): void {
    super.findLine();
    this.customEvents.resume();
    if (this.heldText) this.updateTextarea(...this.heldText);
  }

  protected override createWrappedComponents(): readonly WrappedComponent[] {
    const delegate = this.floatBarDelegate();
    const FloatBarProvider = ({ children }: { children?: ReactNode }) =>
      createElement(FloatBarDelegateContext, { value: delegate }, children);
    return [...super.createWrappedComponents(), provideRoom(this), FloatBarProvider];
  }

  protected override createPluginOperator(): PluginOperator {
    return {
      isWritable: () => this.canWrite,
      // A board that is shown late shows its films as late.
      now: () => this.vennor.calibrationTimestamp - this.timeDelay,
      remove: (identifier) => this.removePlugin(identifier),
      update: (identifier, description) => this.updatePlugin(identifier, description),
    };
  }

  protected override roomHooks(): RoomHooks {
    return {
      eventInterrupter: (event) => event instanceof KeyboardEvent && this.interruptKeyboard(event),
      onTextareaUpdate: (box, identifier, hasText) => this.updateTextarea(box, identifier, hasText),
      ...(this.options.floatBarOptions && { floatBarClass: FloatBar, textareaHub: this.textareaHub }),
      slides: {
        pptHandler: this.slideHandler(),
        globalStateUpdater: (partial: Record<string, unknown>) => this.setGlobalState(partial),
      },
    };
  }

  protected override onKeyPressed({ nativeEvent, kind }: RurorozirEvent): void {
    const event = nativeEvent as KeyboardEvent;
    const isDown = kind === Kind.KeyDown;
    const command = this.hotKeyTable.commandOf(event, isDown ? KeyboardKind.KeyDown : KeyboardKind.KeyUp);
    const isOurs = this.canWrite && !isForPage(event, command);
    if (isOurs && (command || this.hotKeyTable.marksPage(event))) event.preventDefault();
    if (isOurs && command) this.runHotKey(command, event);
    // Wherever the focus is by then.
    if (!isDown) this.heldLock.letGo(event.code);
    const name = isDown ? 'onKeyDown' : 'onKeyUp';
    this.callbacks.dispatch(name, (listener) => listener(event));
  }

  protected override onReceivedHandMouseEvent({ kind }: RurorozirEvent): void {
    const isDown = HAND_DOWN.includes(kind);
    if (!isDown && !HAND_UP.includes(kind)) return;
    this.hubState.putState({ cursorClass: isDown ? CursorNames.HandGrasp : CursorNames.Hand });
    this.viewsHub?.writableView?.putState({ handToolActive: isDown });
  }

  /** The model multiplies it by `pixelWidth`, which grows with the zoom, and takes the result for units of the page. */
  private randomOffset(): number {
    const { pixelWidth } = this.applianceManager.getViewState();
    const unitsPerPixel = basePixelWidth(this.options.screenType) / pixelWidth;
    return (COPY_OFFSET_PX * (Math.random() * 2 - 1) * unitsPerPixel) / pixelWidth;
  }

  private edit(work: () => Commit | null): void {
    if (this.isRoomEnableModify()) this.commit(work());
  }

  private runHotKey(command: HotKeyCommand, { code }: KeyboardEvent): void {
    const tool = TOOL_COMMANDS[command];
    if (command === 'lock') this.heldLock.press(code);
    else if (tool) this.setMemberState({ currentApplianceName: tool });
    else this[command as 'duplicate' | 'copy' | 'paste' | 'undo' | 'redo' | 'delete']();
  }

  private interruptKeyboard(event: KeyboardEvent): boolean {
    let isIntercepted = false;
    this.callbacks.dispatch('willInterceptKeyboardEvent', (listener) => {
      if (listener(event)) isIntercepted = true;
    });
    // Of the key that closed a dialog, or gave up a composed word, only the end comes here.
    if (event.type === 'keydown' && event.key === 'Escape' && this.canWrite) this.endTyping();
    return isIntercepted;
  }

  /** Choosing a tool ends what this member types, and the one in hand changes nothing else. */
  private endTyping(): void {
    const { currentApplianceName } = this.applianceManager.getMemberState();
    this.commit(this.applianceManager.setMemberStateWithCommitter({ currentApplianceName }).committer);
  }

  private updateTextarea(box: TextareaBox, identifier: string, hasText: boolean): void {
    this.heldText = undefined;
    if (!this.isWritable) return;
    if (!this.canWrite) return void (this.heldText = [box, identifier, hasText]);
    this.applianceManager.updateTextarea(box, identifier);
    this.undoStack.onTextareaUpdate(hasText && this.applianceManager.enableExecute);
  }

  private floatBarDelegate(): FloatBarDelegate | null {
    const { applianceManager: model } = this;
    const { floatBarOptions: options } = this.options;
    if (!options) return null;
    return Object.freeze<FloatBarDelegate>({
      options,
      delete: () => this.delete(),
      duplicate: () => this.duplicate(),
      lockImages: (locked) => model.lockImages(locked),
      moveSelectedComponentsToTop: () => model.moveSelectedComponentsToTop(),
      moveSelectedComponentsToBottom: () => model.moveSelectedComponentsToBottom(),
      updateTextareaFormat: (format) =>
        this.edit(() => model.updateTextareaFormat(format, this.textareaHub.getTextareaSizeMap(format))),
      updateTextareaFontSize: (size) => this.edit(() => model.updateTextareaFontSize(size)),
    });
  }
}

export const isRoom = (value: unknown): value is RoomImplement => value instanceof RoomImplement;
