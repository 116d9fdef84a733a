/*
 * Lets a member pick components and then move, resize, copy, reorder or delete them. The selection
 * isn't stored as a list: it is read from the scene components whose selectedBy holds the author's
 * id, and select rewrites those marks before refreshing the author's editor box. How a drag
 * proceeds is chosen when it begins: it works a handle of the box, moves the selected components,
 * or draws a selection rectangle open. Its end either selects what that rectangle hits or commits
 * the changed places through the box, and then the drag's fields are cleared.
 */
import type { Point } from '../../../primitives';
import { getAuthorId } from '../../engine/index';
import { BackgroundImage } from '../components/background-image';
import { Editable } from '../components/editable';
import { eraseComponents } from '../components/erase';
import { TextareaShape } from '../components/textarea-shape';
import type { MemberStateRecord } from '../members/member-state';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';
import { CopyBuffer } from '../selection/copy-buffer';
import { EditorRectangleSpace } from '../selection/editor-rectangle-space';
import { cleanSelections, refreshEditorRectangles } from '../selection/editor-rectangles';
import { placesOf, type PlacedComponent } from '../selection/placed-component';
import { SelectedGroupRectangleSpace } from '../selection/selected-group-rectangle-space';
import { releaseTextareaEditedBy } from '../text/textareas';
import { Gesture, type ModelKeyEvent, type ModelMouseEvent } from './gesture';

/**
 * Selects, moves and resizes. A component has one holder at a time: what another member has selected
 * can't be taken.
 */
export class Selector extends Gesture {
  /**
   * The offset of a move is measured from here. It stays set after a drag; what stops further
   * moving is that draggedComponentOriginPoints is cleared.
   */
  declare protected beginPressPoint: Point | undefined;
  /** What lies under the pointer, highlighted: a drag would take it. */
  declare protected draggingTarget: Editable | undefined;
  /** Where the dragged components were when the drag began. */
  declare protected draggedComponentOriginPoints: readonly PlacedComponent[] | undefined;
  /** Only while a drag draws a selection open. */
  declare protected selectedGroup: SelectedGroupRectangleSpace | undefined;
  declare protected isShiftPress: boolean | undefined;
  /**
   * Kept so that a change of shift can repeat the last handle move without a new pointer event.
   */
  declare protected latestOperateX: number;
  declare protected latestOperateY: number;

  override onKeyDown({ kind }: ModelKeyEvent): void {
    if (kind === 'lock') this.holdShift(true);
  }

  override onKeyUp({ kind }: ModelKeyEvent): void {
    if (kind === 'lock') this.holdShift(false);
  }

  override onMemberStateChanged(state: MemberStateRecord, previous: MemberStateRecord): void {
    // This must come first: it ends a running drag, which is committed while the selection it
    // works on still exists.
    super.onMemberStateChanged(state, previous);
    if (state.currentApplianceName !== previous.currentApplianceName) this.cleanAllSelectingInformation();
  }

  /** Selections belong to the page that was left. */
  override onSceneChanged(previousPath: ScenePath): void {
    super.onSceneChanged(previousPath);
    // The drag is dropped rather than committed, as the inherited method clears the press without
    // calling onDraggingStateChanged.
    this.forgetDrag();
    this.draggingTarget = undefined;
    const previous = this.context.scenes.getScene(previousPath);
    if (previous && previous !== this.context.scene) cleanSelections(previous);
  }

  override onDestroy(): void {
    super.onDestroy();
    this.cleanAllSelectingInformation();
  }

  delete(): void {
    eraseComponents(this.context, this.allSelectedComponents());
  }

  /** Nothing when nothing is selected. */
  copy(): CopyBuffer | undefined {
    const components = this.allSelectedComponents();
    return components.length ? new CopyBuffer(components) : undefined;
  }

  /** The copies lie around a point and are selected in place of the originals. */
  duplicate(x: number, y: number): void {
    // With nothing selected, copy gives undefined and the selection stays untouched.
    const copies = this.copy()?.injectToScene(this.context, x, y);
    if (copies) this.select(copies);
  }

  /**
   * Replaces the author's selection; an empty list just clears it. A component that another member
   * holds keeps its holder, because ??= fills selectedBy only where it is unset.
   */
  select(components: readonly Editable[]): void {
    this.cleanSelectedComponents();
    for (const component of components) {
      if (component instanceof TextareaShape) component.completeEdit();
      component.selectedBy ??= getAuthorId();
    }
    // Comes after the loop so that the box is refreshed from the final marks.
    this.refreshMyEditorRectangleSpace();
  }

  refreshMyEditorRectangleSpace(): void {
    refreshEditorRectangles(this.context, getAuthorId());
  }

  refreshAllUsersEditorRectangleSpace(): void {
    refreshEditorRectangles(this.context);
  }

  moveSelectedComponentsToTop(): void {
    const { scene } = this.context;
    scene.moveComponentsToIndex(this.allSelectedComponents(), scene.componentsLength);
  }

  moveSelectedComponentsToBottom(): void {
    const { scene } = this.context;
    // A background image at index 0 keeps the lowest place: the selection then goes to index 1,
    // otherwise to 0.
    const lowest = scene.componentAt(0) instanceof BackgroundImage ? 1 : 0;
    scene.moveComponentsToIndex(this.allSelectedComponents(), lowest);
  }

  /** A handle is small, so a press on it isn't waited for. */
  protected override makeSureItsDraggingEvent({ targetsMap }: ModelMouseEvent): boolean {
    const box = this.findMyEditorRectangleSpace();
    // Only a target listed under the identifier of the author's own box counts; any other press
    // must first cover the usual drag distance.
    return box !== undefined && targetsMap?.[box.identifier] !== undefined;
  }

  protected override onHover({ hitTestIdentifies = [] }: ModelMouseEvent): void {
    this.setComponentHighlight(this.context.scene.editableWithHitIdentifies(hitTestIdentifies));
  }

  /** A click on a text that is selected already edits it. */
  protected override onClick({ hitTestIdentifies = [] }: ModelMouseEvent): void {
    const { scene } = this.context;
    const hit = scene.editableWithHitIdentifies(hitTestIdentifies);
    // Worked out before select clears selectedBy; after that the test would fail and a second
    // click could never start editing.
    const isEdit = hit instanceof TextareaShape && hit.selectedBy === getAuthorId();
    releaseTextareaEditedBy(scene, getAuthorId());
    this.select(hit && !isEdit ? [hit] : []);
    if (isEdit) hit.editByUserId(getAuthorId());
  }

  protected override onDraggingStateChanged(event: ModelMouseEvent): void {
    if (!this.isDragging) return this.completeDrag();
    const { x, y, targetsMap, hitTestIdentifies = [] } = event;
    this.beginPressPoint = { x, y };
    releaseTextareaEditedBy(this.context.scene, getAuthorId());
    const box = this.findMyEditorRectangleSpace();
    const hit = this.context.scene.editableWithHitIdentifies(hitTestIdentifies);
    // The order matters. Handles are tried before the box as a whole, and the box before single
    // components, so a press within the selection moves all of it. A component that is locked or
    // already held falls through to drawing a selection rectangle.
    if (box?.tryToStartEdit(x, y, targetsMap)) this.startDragWithHandle(box);
    else if (box?.hitTest(x, y)) this.startDragWithSelectedMode();
    else if (hit && !hit.locked && hit.selectedBy === undefined) this.startDragWithHighlightMode(hit);
    else this.startDragWithGroup(event);
  }

  protected override onDrag({ x, y }: ModelMouseEvent): void {
    this.latestOperateX = x;
    this.latestOperateY = y;
    const { selectedGroup, beginPressPoint, draggedComponentOriginPoints } = this;
    if (selectedGroup) selectedGroup.updateEndPoint(x, y);
    else if (this.findMyEditorRectangleSpace()?.draggingContext)
      this.refreshMyEditorRectangleSpaceDragToPoint();
    else if (beginPressPoint && draggedComponentOriginPoints)
      this.dragComponents(x - beginPressPoint.x, y - beginPressPoint.y, draggedComponentOriginPoints);
  }

  private startDragWithHandle(box: EditorRectangleSpace): void {
    this.draggedComponentOriginPoints = placesOf(box.includeComponents);
    // Shift may have been pressed before this box existed, so its state is handed over now;
    // holdShift passes on later changes.
    box.isShiftPress = this.isShiftPress ?? false;
  }

  private startDragWithSelectedMode(): void {
    const isLocked = this.findMyEditorRectangleSpace()?.isLocked;
    // For a locked box the list is empty: the drag still runs to its end but moves nothing.
    this.draggedComponentOriginPoints = isLocked ? [] : placesOf(this.allSelectedComponents());
  }

  private startDragWithHighlightMode(component: Editable): void {
    // Must come first, since the next call reads the selection and its box to decide what moves.
    this.select([component]);
    this.startDragWithSelectedMode();
  }

  private startDragWithGroup({ x, y }: ModelMouseEvent): void {
    this.select([]);
    this.selectedGroup = new SelectedGroupRectangleSpace(this.context, x, y, getAuthorId());
    this.context.scene.addComponent(this.selectedGroup);
  }

  private completeDrag(): void {
    if (this.selectedGroup) this.selectGroup(this.selectedGroup);
    else this.commitUpdateRectangle();
    this.forgetDrag();
  }

  private forgetDrag(): void {
    this.draggedComponentOriginPoints = undefined;
    this.selectedGroup = undefined;
    // Without a fixed point, the others see the pointer where it really is again.
    this.fixedCursorInScenePoint = undefined;
  }

  private selectGroup(group: SelectedGroupRectangleSpace): void {
    const { scene } = this.context;
    scene.removeComponent(group);
    const { originX, originY, width, height } = group;
    // Who still types is interrupted only by a press on his text.
    const isInside = (component: unknown): component is Editable =>
      component instanceof Editable &&
      component.selectable &&
      !(component instanceof TextareaShape && component.editedBy !== undefined) &&
      component.selectedBy === undefined &&
      !component.locked &&
      component.rectHitTest(originX, originY, width, height);
    // When nothing qualifies, nothing is selected, as the former selection was dropped when the
    // rectangle was begun.
    this.select(scene.components.filter(isInside));
  }

  private commitUpdateRectangle(): void {
    const box = this.findMyEditorRectangleSpace();
    box?.completeEdit();
    // The places are those from the beginning of the drag, while the components already stand at
    // their new ones. Without a box there is nothing to commit.
    box?.commitUpdateRectangle(this.draggedComponentOriginPoints ?? []);
  }

  private refreshMyEditorRectangleSpaceDragToPoint(): void {
    const box = this.findMyEditorRectangleSpace();
    box?.dragToPoint(this.latestOperateX, this.latestOperateY);
    // While a handle is dragged, the others see the pointer at the point the box reports instead
    // of its actual position.
    this.fixedCursorInScenePoint = box?.operatePoint;
  }

  private dragComponents(dx: number, dy: number, places: readonly PlacedComponent[]): void {
    for (const { component, rectangle } of places) {
      // The offset is added to the starting place, not the current one, so moves don't pile up: a
      // component that began at x 100 stands at 108 when the pointer is 5 and then 8 away, not at
      // 113.
      component.originX = rectangle.originX + dx;
      component.originY = rectangle.originY + dy;
    }
    this.findMyEditorRectangleSpace()?.refreshRectangleByIncludesComponents();
  }

  private setComponentHighlight(component: Editable | undefined): void {
    // Hovering on over the same component writes nothing. On a change the old one loses its
    // highlight before the new one gets it, so this tool highlights at most one for the author.
    if (component === this.draggingTarget) return;
    this.draggingTarget?.setHighlightBy(getAuthorId(), false);
    component?.setHighlightBy(getAuthorId(), true);
    this.draggingTarget = component;
  }

  private holdShift(isPressed: boolean): void {
    this.isShiftPress = isPressed;
    const box = this.findMyEditorRectangleSpace();
    if (box) box.isShiftPress = isPressed;
    // Applies the new shift state at once by repeating the last handle position; outside a handle
    // drag only the flag changes.
    if (box?.draggingContext) this.refreshMyEditorRectangleSpaceDragToPoint();
  }

  private cleanAllSelectingInformation(): void {
    this.setComponentHighlight(undefined);
    cleanSelections(this.context.scene, getAuthorId());
    this.selectedGroup = undefined;
  }

  private cleanSelectedComponents(): void {
    for (const component of this.allSelectedComponents()) component.selectedBy = undefined;
  }

  private findMyEditorRectangleSpace(): EditorRectangleSpace | undefined {
    const author = getAuthorId();
    return this.context.scene.components.findLast(
      (component): component is EditorRectangleSpace =>
        component instanceof EditorRectangleSpace && component.belongsToUserId === author,
    );
  }

  /**
   * Reads the marks afresh on each call, so the result is in scene order, covers the current scene
   * only, and is a new array that stays stable while the caller clears selectedBy.
   */
  private allSelectedComponents(): Editable[] {
    const author = getAuthorId();
    return this.context.scene.components.filter(
      (component): component is Editable => component instanceof Editable && component.selectedBy === author,
    );
  }
}

declare({ classId: 27, clazz: Selector, superClass: Gesture });
