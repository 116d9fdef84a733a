/*
 * Holds the shared state of a whiteboard room and passes each operation on to the scenes, members,
 * plugins or tool it concerns. The acting member comes from getAuthorId() and the page from the
 * scene getter, so callers pass neither. Tools, selection and text changes record undoable steps
 * in the author's ExecutorHub, and the methods that return a Commit collect them there with
 * takeCommit() as their last step. The declaration at the end registers the class, marks the reads
 * as free of effects and binds the handlers of room events.
 */
import type { Color, DeviceType, Point } from '../../primitives';
import {
  AdminObserverId,
  Environment,
  event,
  EventScope,
  getAuthorId,
  getEnvironment,
  getUser,
  noEffects,
  Synced,
  type Decorator,
} from '../engine/index';
import { ApplianceNames } from './appliances/appliance-names';
import type { Gesture, ModelKeyEvent, ModelMouseEvent } from './appliances/gesture';
import { PencilAppliance } from './appliances/pencil-appliance';
import { Selector } from './appliances/selector';
import type { ComponentSnapshot } from './components/appliance-component';
import type { PptRecord } from './components/background-image';
import type { BezierCurveRecord } from './components/bezier-curve';
import type { BezierCurveShape } from './components/bezier-curve-shape';
import { ImageShape, type ImageInformation } from './components/image-shape';
import type { PluginComponent, PluginDescription } from './components/plugin-component';
import { SceneNode } from './components/scene-node';
import type { MemberDisplayer } from './members/member-displayer';
import type { Appliances, MemberInformation } from './members/member-record';
import type { MemberStateRecord } from './members/member-state';
import { MembersManager } from './members/members-manager';
import type { ViewChange, ViewStateRecord } from './members/view-state';
import { InvisiblePluginManager, merged } from './plugins/invisible-plugin-manager';
import { PluginManager, type PluginChange } from './plugins/plugin-manager';
import { SceneManager, type SceneDefinition } from './scenes/scene-manager';
import type { ScenePath } from './scenes/scene-path';
import { declare } from './schema/declare';
import { assertBearable, CopyBuffer } from './selection/copy-buffer';
import type { TextareaBox, TextareaFormat, TextareaSizeMap } from './text/textarea-records';
import {
  hasEditingTextarea,
  releaseAllTextarea,
  releaseTextareaEditedBy,
  setTextareaFontSize,
  setTextareaFormat,
  setTextareaScale,
  updateTextarea,
} from './text/textareas';
import { ExecutorHub } from './undo/executor-hub';
import { recordCreation } from './undo/record';
import type { Commit, StepMap } from './undo/steps';

/** Application-defined values, shared by every member of the room. */
export type GlobalState = Record<string, unknown>;

/**
 * A tool is built with the board as its context, once for each member that enters, so it can keep
 * state of its own between pointer events.
 */
export type ApplianceClass = new (context: AbstractApplianceManager) => Gesture;

/** These concern no page, or go on with what was begun on one. Every other operation is for the shown page. */
const GOING_ON = new Set<string>([
  'setMemberState',
  'setMemberStateWithCommitter',
  'setViewState',
  'setEnableExecute',
  'setGlobalState',
  'putInvisiblePlugin',
  'removeInvisiblePlugin',
  'updateAttributesInvisiblePlugin',
  'onMouseUp',
  'updateBezierCurveTail',
  'splitBezierCurveTail',
  'addBezierCurveExtraSteups',
  'completePencilPainting',
  'cancelPencilPainting',
  'updateTextarea',
] satisfies (keyof AbstractApplianceManager)[]);

/**
 * These are names of methods on Gesture; handlePointer uses them to pick the one to call on the
 * tool in hand.
 */
type PointerHandler = 'onMouseDown' | 'onMouseMove' | 'onMouseUp' | 'onMouseLeave';

/**
 * The root of a room's board: all that is on it belongs here, and whatever a member does to it is a
 * call of one of these methods. They act for the author of the running action, not for the client that
 * they run on.
 *
 * A call of anything but a read becomes an action: it runs here at once and on every member's copy after.
 * A result is this client's own; commits go onto its undo stack.
 */
export abstract class AbstractApplianceManager extends Synced {
  declare scenes: SceneManager;
  /**
   * Typed as present, but a board restored from older data may lack it. Go through
   * getPluginManager() instead of reading the field.
   */
  declare protected pluginManager: PluginManager;
  declare protected invisiblePluginManager: InvisiblePluginManager;
  declare protected membersManager: MembersManager;
  declare protected adminObserverMemberState: MemberStateRecord;
  declare protected _globalState: GlobalState;

  constructor(globalState: GlobalState) {
    super();
    // The scenes come first because MembersManager is given them a few lines below.
    this.scenes = new SceneManager();
    this.pluginManager = new PluginManager(this);
    this.invisiblePluginManager = new InvisiblePluginManager();
    this.membersManager = new MembersManager(this.scenes);
    // This calls a subclass method while the base constructor still runs, so an implementation
    // can't rely on fields that the subclass sets in its own constructor.
    this.adminObserverMemberState = this.createMemberState([0, 0, 0]);
    this._globalState = globalState;
  }

  /**
   * The record type demands a class for every name in ApplianceNames, so a new tool name won't
   * compile until a subclass supplies its class.
   */
  protected abstract createConstructors(): Readonly<Record<ApplianceNames, ApplianceClass>>;
  protected abstract createMemberState(strokeColor: Color): MemberStateRecord;

  /** None for a client without a member. */
  get deviceType(): DeviceType | undefined {
    return this.membersManager.getDeviceType(getAuthorId());
  }
  /** In an action the page on which the author made it, though the room may show another one by now. */
  get scene(): SceneNode {
    // An author who has no page in the view state falls back to the room's current scene. Outside
    // an action the room's scene is used even if the author's view has a page.
    const isAction = getEnvironment() === Environment.Action;
    return (isAction && this.getViewState().page) || this.scenes.currentScene;
  }
  get executorHub(): ExecutorHub | undefined {
    return this.membersManager.getExecutorHub(getAuthorId());
  }
  get enableExecute(): boolean {
    return this.executorHub?.enable ?? false;
  }

  // Members

  protected createAppliances(): Appliances {
    // Each call makes new instances, keyed by tool name. Members must not share them, or one
    // member's half-drawn stroke would mix with another's.
    const constructors = Object.entries(this.createConstructors());
    return Object.fromEntries(constructors.map(([name, Appliance]) => [name, new Appliance(this)]));
  }

  protected onMemberEnterRoom(_name: string, deviceType: DeviceType): void {
    // The author of an enter event is the member that enters, so the id isn't among the arguments.
    const memberId = getAuthorId();
    const { userId, session, payload } = getUser(memberId);
    this.membersManager.memberEnter({
      memberId,
      deviceType,
      information: { id: userId, session, payload },
      appliances: this.createAppliances(),
      memberState: this.createMemberState(this.membersManager.initiativeColor()),
      executorHub: new ExecutorHub(this),
    });
  }

  protected onMemberLeaveRoom(): void {
    this.membersManager.memberLeave(getAuthorId());
    // A member can leave between pressing and releasing, and then no onMouseUp of theirs would
    // reset this flag.
    this.getPluginManager().isPressed = false;
  }

  protected onOthersEvent(name: string, payload: unknown, scope: EventScope): void {
    // Drops events of scope System and those for whose author isMemberExits gives false. The
    // declaration below binds this handler to any event name, so the choice has to be made here.
    if (scope !== EventScope.System && this.membersManager.isMemberExits(getAuthorId()))
      this.membersManager.dispatchVennorEvent(getAuthorId(), name, payload);
  }

  getInformationWithMemberId(memberId: number): MemberInformation | undefined {
    return this.membersManager.getInformationWithMemberId(memberId);
  }

  getMemberIdWithUserId(userId: string): number | undefined {
    return this.membersManager.getMemberIdWithUserId(userId);
  }

  getBroadcasterId(): number | undefined {
    return this.membersManager.getBroadcasterId();
  }

  getMemberDisplayers(): readonly MemberDisplayer[] {
    return this.membersManager.getMemberDisplayers();
  }

  /** A member's tool; this client's own when no member is given. */
  getAppliance(name: ApplianceNames, memberId = getAuthorId()): Gesture | undefined {
    return this.membersManager.getAppliance(name, memberId);
  }

  /** This client's own; black and pencil for a client without a member. */
  getMemberState(): MemberStateRecord;
  /** Nothing for a member that has left. */
  getMemberState(memberId: number): MemberStateRecord | undefined;
  getMemberState(memberId = getAuthorId()): MemberStateRecord | undefined {
    // This id has a state kept on the board itself, so it is answered before the members are
    // asked.
    if (memberId === AdminObserverId) return this.adminObserverMemberState;
    return this.membersManager.getMemberState(memberId);
  }

  /**
   * A partial that names a tool first ends the author's text editing on the author's page. One
   * with just a new stroke colour leaves the text open.
   */
  setMemberState(partial: Partial<MemberStateRecord>): MemberStateRecord {
    // Also for the tool in hand. What others type goes on.
    if (partial.currentApplianceName) releaseTextareaEditedBy(this.scene, getAuthorId());
    return this.membersManager.setMemberState(getAuthorId(), partial);
  }

  setMemberStateWithCommitter(partial: Partial<MemberStateRecord>): {
    memberState: MemberStateRecord;
    committer: Commit | null;
  } {
    // Ending a text edit may leave an undoable step behind. Plain setMemberState leaves it in the
    // hub for a later commit, while this variant hands it out at once.
    const memberState = this.setMemberState(partial);
    return { memberState, committer: this.takeCommit() };
  }

  getViewState(memberId = getAuthorId()): ViewStateRecord {
    return this.membersManager.getViewState(memberId);
  }

  setViewState({ page, ...view }: ViewChange): ViewStateRecord {
    // The change carries the page as an identifier, while the view state holds the scene itself.
    // So it is split off and resolved by turnTo, before the rest of the view is set.
    if (page !== undefined) this.turnTo(page);
    return this.membersManager.setViewState(getAuthorId(), view);
  }

  // Scenes

  changeScene(path: ScenePath): void {
    this.watchScenePath(() => (this.scenes.currentPath = path));
  }

  putScenes(directory: ScenePath, scenes: readonly SceneDefinition[], index?: number): void {
    // All names are checked while the nodes are built, before the scenes are touched. If the third
    // of three names is empty or holds a slash, none of the three is added.
    const added = scenes.map(({ name, ppt }) => {
      if (!name || name.includes('/')) throw new Error(`invalid scene name ${JSON.stringify(name)}`);
      return new SceneNode(name, ppt);
    });
    // Zero is a valid position, hence the comparison with undefined instead of a test for truth.
    // An index of -1 counts as none given.
    this.scenes.putScenes(directory, added, index !== undefined && index >= 0 ? index : undefined);
  }

  removeScenes(path: ScenePath): void {
    // Removing a scene can move the current path elsewhere, which is why this goes through
    // watchScenePath just as changeScene does.
    this.watchScenePath(() => this.scenes.removePath(path));
  }

  moveScene(from: ScenePath, to: ScenePath): void {
    this.watchScenePath(() => this.scenes.moveScene(from, to));
  }

  getScene(path?: ScenePath): { name: string; ppt?: PptRecord } | undefined {
    // Without a path, or with an empty one, the page comes from the scene getter. The result is a
    // fresh object with two fields, so callers don't get hold of the SceneNode; an unknown path
    // can give undefined.
    const scene = path ? this.scenes.getScene(path) : this.scene;
    return scene && { name: scene.name, ppt: scene.ppt };
  }

  getCurrentScenePath(): ScenePath {
    return this.scenes.currentPath;
  }

  getAllScenePaths(): readonly ScenePath[] {
    return this.scenes.listAllScenes();
  }

  getSceneNames(directory: ScenePath): readonly string[] {
    return this.scenes.listScenes(directory);
  }

  getSceneGroupNames(directory: ScenePath): readonly string[] {
    return this.scenes.listSceneGroups(directory);
  }

  /** The flag keeps the scene's slide. */
  cleanCurrentScene(keepPpt: boolean): Commit | null {
    // Components and slide are removed before the one takeCommit(), so a single undo step covers
    // both.
    this.scene.cleanComponents(this);
    if (!keepPpt) this.scene.cleanPPT(this);
    return this.takeCommit();
  }

  /** The author's client tells which page it shows before it begins something there. */
  turnAhead(operation: string): ['setViewState', ViewChange] | undefined {
    // If the room has moved from page A to B while the author's view is still on A, onMouseDown
    // yields a setViewState with B's identifier. onMouseUp yields nothing, so a stroke begun on A
    // also ends there. A view without any page differs from the shown one too and gets turned.
    const shown = this.scenes.currentScene;
    if (GOING_ON.has(operation) || this.getViewState().page === shown) return undefined;
    return ['setViewState', { page: shown.identifier }];
  }

  /** Whoever is on a page that was removed draws on it all the same, and nobody sees it. */
  private turnTo(identifier: string): void {
    // The identifier is looked up when the action runs, so a page that was moved in the meantime
    // is still found under its new path.
    const path = this.scenes.findPath(identifier);
    const page = path && this.scenes.getScene(path);
    this.membersManager.turnTo(getAuthorId(), page ?? new SceneNode(''));
    // What that has ended is nobody's step.
    this.takeCommit();
  }

  private watchScenePath(change: () => void): void {
    // Has to be read before the change runs, as it is compared with the path afterwards. Removing
    // a scene that leaves the current path alone notifies nobody.
    const previous = this.scenes.currentPath;
    change();
    // Only an older client takes everybody's tools along. What the others do on the old page may be on its way:
    // each of them leaves it by itself.
    if (!this.getViewState().page && !this.scenes.isPathEquals(previous, this.scenes.currentPath))
      this.membersManager.notifyAllThatSceneChanged(previous);
  }

  // Images

  /** Joins the author's next undoable step. */
  insertImage(information: ImageInformation): void {
    const image = new ImageShape(this, information);
    recordCreation(this, image);
    this.scene.addComponent(image);
  }

  lockImage(uuid: string, locked: boolean): void {
    this.setImageLock(uuid, locked);
    // Anyone may have this image in their selection, so the editing rectangles of all users are
    // refreshed, not just the author's. setImageLock changes the lock without this step.
    this.selector?.refreshAllUsersEditorRectangleSpace();
  }

  /**
   * Touches only images that the author has selected on the author's page; other selected
   * components and other members' images keep their state.
   */
  lockImages(locked: boolean): void {
    for (const component of this.scene.components)
      if (component instanceof ImageShape && component.selectedBy === getAuthorId())
        component.locked = locked;
    this.selector?.refreshAllUsersEditorRectangleSpace();
  }

  setImageLock(uuid: string, locked: boolean): void {
    this.getImageWith(uuid).locked = locked;
  }

  completeImageUpload(uuid: string, src: string): void {
    // An image can be inserted before its source is known. The uuid then links the finished upload
    // to the image on the board.
    this.getImageWith(uuid).setImageSrc(src);
  }

  private getImageWith(uuid: string): ImageShape {
    // The search covers the author's page only. An image that lies on another page, or was deleted
    // before the action ran, makes the call throw.
    const isWanted = (component: object) => component instanceof ImageShape && component.uuid === uuid;
    const image = this.scene.findComponentFromTop(isWanted);
    if (!image) throw new Error(`uuid ${uuid} not found`);
    return image as ImageShape;
  }

  // Global state

  getGlobalState(): GlobalState {
    return this._globalState;
  }

  setGlobalState(partial: GlobalState): GlobalState {
    // The field is assigned the merged result, so the write passes through the synced property.
    // The caller gets the whole state back, not just the part it sent.
    this._globalState = merged(this._globalState, partial);
    return this._globalState;
  }

  // Input

  onMouseDown(mouse: ModelMouseEvent): Commit | null {
    this.handlePointer('onMouseDown', mouse, true, true);
    // Set after the tool has handled the press, and also when the author has no tool in hand,
    // since handlePointer then merely returns.
    this.getPluginManager().isPressed = true;
    return this.takeCommit();
  }

  onMouseMove(mouse: ModelMouseEvent): Commit | null {
    // A move passes no pressed state, because it says nothing about the button; only down and up
    // do.
    this.handlePointer('onMouseMove', mouse, true);
    return this.takeCommit();
  }

  onMouseUp(mouse: ModelMouseEvent): Commit | null {
    this.handlePointer('onMouseUp', mouse, true, false);
    this.getPluginManager().isPressed = false;
    return this.takeCommit();
  }

  onMouseLeave(mouse: ModelMouseEvent): Commit | null {
    // The false marks the cursor as outside the scene. The next move or press brings it back in.
    this.handlePointer('onMouseLeave', mouse, false);
    return this.takeCommit();
  }

  onKeyDown(key: ModelKeyEvent): Commit | null {
    // Keys go to the tool alone and leave the cursor as it is. Without a tool nothing happens,
    // though the commit is still collected.
    this.membersManager.currentAppliance(getAuthorId())?.onKeyDown(key);
    return this.takeCommit();
  }

  onKeyUp(key: ModelKeyEvent): Commit | null {
    this.membersManager.currentAppliance(getAuthorId())?.onKeyUp(key);
    return this.takeCommit();
  }

  private handlePointer(
    handler: PointerHandler,
    mouse: ModelMouseEvent,
    isInScene: boolean,
    isPressed?: boolean,
  ): void {
    const appliance = this.membersManager.currentAppliance(getAuthorId());
    // Without a tool the cursor isn't moved either.
    if (!appliance) return;
    appliance[handler](mouse);
    this.moveCursor(mouse, isInScene, isPressed);
  }

  private moveCursor({ x, y }: Point, isInScene: boolean, isPressed?: boolean): void {
    this.membersManager.setCursor(getAuthorId(), x, y, isInScene, isPressed);
  }

  // Selection

  delete(): Commit | null {
    this.selector?.delete();
    return this.takeCommit();
  }

  duplicate(dx: number, dy: number): Commit | null {
    // The offset is counted from the centre of the author's view, so the target depends on where
    // that member is looking, not on where the originals lie.
    const { x, y } = this.pointInView(dx, dy);
    this.selector?.duplicate(x, y);
    return this.takeCommit();
  }

  copy(): ComponentSnapshot | null {
    // Null when there is no selector or it has nothing to copy. The snapshot is what paste()
    // takes.
    return this.selector?.copy()?.snapshot() ?? null;
  }

  paste(snapshot: ComponentSnapshot, dx: number, dy: number): Commit | null {
    const buffer = new CopyBuffer();
    buffer.recover(snapshot);
    const { x, y } = this.pointInView(dx, dy);
    const copies = buffer.injectToScene(this, x, y);
    // The copies are selected only if the selector is the tool in hand. Pasting with the pencil
    // adds them to the scene and leaves the selection alone.
    if (this.getMemberState().currentApplianceName === ApplianceNames.selector) this.selector?.select(copies);
    return this.takeCommit();
  }

  moveSelectedComponentsToTop(): void {
    this.selector?.moveSelectedComponentsToTop();
  }

  moveSelectedComponentsToBottom(): void {
    this.selector?.moveSelectedComponentsToBottom();
  }

  private get selector(): Selector | undefined {
    const appliance = this.getAppliance(ApplianceNames.selector);
    // A subclass chooses the tool classes, so the one under this name need not be a Selector. The
    // getter then gives undefined, and the optional calls in this section do nothing.
    return appliance instanceof Selector ? appliance : undefined;
  }

  /** The centre of the author's view, moved by an offset in pixels. */
  private pointInView(dx: number, dy: number): Point {
    // pixelWidth turns pixels into board units. With originX 100, width 800, pixelWidth 2 and dx
    // 10, x is 100 + 400 + 20 = 520.
    const { originX, originY, width, height, pixelWidth } = this.getViewState();
    return { x: originX + width / 2 + pixelWidth * dx, y: originY + height / 2 + pixelWidth * dy };
  }

  // Pencil

  createBezierCurve(point: Point): BezierCurveShape | null {
    const shape = this.pencil?.createBezierCurve(point) ?? null;
    // The cursor goes down only if a shape was begun, so a refused start leaves no pressed cursor
    // behind.
    if (shape) this.moveCursor(point, true, true);
    return shape;
  }

  updateBezierCurveTail(curve: BezierCurveRecord, extraSteups: number): void {
    this.pencil?.updateBezierCurveTail(curve, extraSteups);
    // point3 is the end of the curve, so the cursor follows the tip of the stroke.
    this.moveCursor(curve.point3, true);
  }

  splitBezierCurveTail(curves: readonly BezierCurveRecord[], extraSteups: number): void {
    this.pencil?.splitBezierCurveTail(curves, extraSteups);
    // An empty list has no last curve, and the cursor then stays where it is.
    const tail = curves.at(-1);
    if (tail) this.moveCursor(tail.point3, true);
  }

  addBezierCurveExtraSteups(): void {
    this.pencil?.addBezierCurveExtraSteups();
  }

  completePencilPainting(x: number, y: number): Commit | null {
    this.pencil?.completePainting();
    // Releases the cursor that createBezierCurve pressed. Cancelling does the same, but hands out
    // no commit.
    this.moveCursor({ x, y }, true, false);
    return this.takeCommit();
  }

  cancelPencilPainting(x: number, y: number): void {
    this.pencil?.cancelPainting();
    this.moveCursor({ x, y }, true, false);
  }

  private get pencil(): PencilAppliance | undefined {
    const appliance = this.getAppliance(ApplianceNames.pencil);
    return appliance instanceof PencilAppliance ? appliance : undefined;
  }

  // Text areas

  updateTextareaFormat(format: Partial<TextareaFormat>, sizeMap: TextareaSizeMap): Commit | null {
    // The scene getter is read inside the callback, during the action, so the change meets the
    // author's page.
    return this.changeTextareas(() => setTextareaFormat(this.scene, format, sizeMap));
  }

  updateTextareaScale(scale: number): Commit | null {
    return this.changeTextareas(() => setTextareaScale(this.scene, scale));
  }

  updateTextareaFontSize(size: number): Commit | null {
    return this.changeTextareas(() => setTextareaFontSize(this.scene, size));
  }

  updateTextarea(box: TextareaBox, identifier?: string): void {
    // Inside the class the bare name means the imported function, not this method, so there is no
    // recursion. No commit is taken here.
    updateTextarea(this.scene, box, identifier);
  }

  hasEditingTextarea(): boolean {
    return hasEditingTextarea(this.scene);
  }

  releaseAllTextarea(): Commit | null {
    releaseAllTextarea(this.scene);
    return this.takeCommit();
  }

  private changeTextareas(change: () => void): Commit | null {
    change();
    // It is given only the board, so it has to run after the change to judge the result. Text that
    // changed size also alters the author's selection rectangle, which is refreshed next.
    assertBearable(this);
    this.selector?.refreshMyEditorRectangleSpace();
    return this.takeCommit();
  }

  // Plugins

  getPlugin(identifier: string): PluginComponent | undefined {
    return this.getPluginManager().get(identifier);
  }

  listPlugins(): readonly PluginComponent[] {
    return this.getPluginManager().list();
  }

  insertPlugin(kind: string, description: PluginDescription): PluginComponent {
    return this.getPluginManager().insert(kind, description);
  }

  updatePlugin(identifier: string, change: PluginChange): boolean {
    return this.getPluginManager().update(identifier, change);
  }

  removePlugin(identifier: string): boolean {
    const isRemoved = this.getPluginManager().remove(identifier);
    // The plugin may have been part of any member's selection. The refresh also runs when nothing
    // was removed.
    this.selector?.refreshAllUsersEditorRectangleSpace();
    return isRemoved;
  }

  getInvisiblePluginKinds(): readonly string[] {
    return this.getInvisiblePluginManager().getKinds();
  }

  hasInvisibilePluginKind(kind: string): boolean {
    return this.getInvisiblePluginManager().hasKind(kind);
  }

  putInvisiblePlugin(kind: string, attributes: Record<string, unknown>): void {
    this.getInvisiblePluginManager().put(kind, attributes);
  }

  removeInvisiblePlugin(kind: string): void {
    this.getInvisiblePluginManager().remove(kind);
  }

  getAttributesWithInvisiblePlugin(kind: string): Readonly<Record<string, unknown>> | undefined {
    return this.getInvisiblePluginManager().getAttributes(kind);
  }

  updateAttributesInvisiblePlugin(kind: string, attributes: Record<string, unknown>): void {
    this.getInvisiblePluginManager().updateAttributes(kind, attributes);
  }

  /** A board from before there were plugins has none. */
  getPluginManager(): PluginManager {
    // In a read the field must not be written, so a missing manager is replaced by a temporary one
    // that is dropped afterwards. In an action the new one is stored, and later calls find what
    // was put into it.
    const manager = this.pluginManager ?? new PluginManager(this);
    if (getEnvironment() !== Environment.NoEffects) this.pluginManager = manager;
    return manager;
  }

  protected getInvisiblePluginManager(): InvisiblePluginManager {
    const manager = this.invisiblePluginManager ?? new InvisiblePluginManager();
    // Follows the same rule as getPluginManager(): changes made to a manager that was created
    // during a read are lost.
    if (getEnvironment() !== Environment.NoEffects) this.invisiblePluginManager = manager;
    return manager;
  }

  // Undo

  setEnableExecute(enable: boolean): void {
    // Does nothing for an author without a member, who has no hub.
    if (this.executorHub) this.executorHub.enable = enable;
  }

  /** What undoing itself records is nobody's step. */
  execute(steps: StepMap): void {
    this.executorHub?.execute(steps);
    this.takeCommit();
  }

  protected takeCommit(): Commit | null {
    // Null covers both an author without a hub and a hub with nothing to hand out, so callers need
    // one check only.
    return this.executorHub?.takeCommit() ?? null;
  }
}

/** They run on the calling client alone. */
const READS = [
  'hasEditingTextarea',
  'getScene',
  'getCurrentScenePath',
  'getAllScenePaths',
  'getSceneNames',
  'getSceneGroupNames',
  'getInformationWithMemberId',
  'getAppliance',
  'getMemberState',
  'getViewState',
  'getMemberIdWithUserId',
  'getBroadcasterId',
  'getGlobalState',
  'getMemberDisplayers',
  'getPlugin',
  'listPlugins',
  'getInvisiblePluginKinds',
  'hasInvisibilePluginKind',
  'getAttributesWithInvisiblePlugin',
] as const satisfies readonly (keyof AbstractApplianceManager)[];

// The cast is needed because an abstract class has no public constructor type. A read that is
// missing from READS would become an action sent to every member. The list's satisfies clause
// catches misspelt names at compile time, but not forgotten ones.
declare({
  classId: 3,
  clazz: AbstractApplianceManager as unknown as new () => AbstractApplianceManager,
  memberDecorators: {
    ...Object.fromEntries(READS.map((name): [string, readonly Decorator[]] => [name, [noEffects]])),
    onMemberEnterRoom: [event('Enter')],
    onMemberLeaveRoom: [event('Leave')],
    onOthersEvent: [event(/.*/)],
  },
});
