import { getAuthorId } from '../../engine/index';
import type { SceneNode } from '../components/scene-node';
import { TextareaShape } from '../components/textarea-shape';
import { recordDeletion } from '../undo/record';
import type { TextareaBox, TextareaFormat, TextareaSizeMap } from './textarea-records';

/** What a member does to the text areas of a scene. */

const textareasOf = (scene: SceneNode): TextareaShape[] =>
  scene.components.filter((component) => component instanceof TextareaShape);

const isHeldBy = (memberId: number) => (textarea: TextareaShape) =>
  textarea.selectedBy === memberId || textarea.editedBy === memberId;

const textareaEditedBy = (scene: SceneNode, memberId: number): TextareaShape | undefined =>
  textareasOf(scene).findLast((textarea) => textarea.editedBy === memberId);

/**
 * Ends an edit. A new text area that never got a text just goes; one that was emptied goes too, and
 * undo brings it back with its old text.
 */
function release(scene: SceneNode, textarea: TextareaShape): void {
  if (!textarea.isTextEmpty) return textarea.completeEdit();
  textarea.undoPreviousEdit();
  if (!textarea.isTextEmpty) recordDeletion(textarea.context, textarea);
  scene.removeComponent(textarea);
}

export function releaseTextareaEditedBy(scene: SceneNode, memberId: number): void {
  const textarea = textareaEditedBy(scene, memberId);
  if (textarea) release(scene, textarea);
}

/** The first letters of what somebody else has just begun may be on their way. */
const isAwaited = ({ isTextEmpty, editedBy, context }: TextareaShape): boolean =>
  isTextEmpty &&
  editedBy !== undefined &&
  editedBy !== getAuthorId() &&
  context.getViewState(editedBy).page !== undefined;

/** Whoever edits them. */
export function releaseAllTextarea(scene: SceneNode): void {
  for (const textarea of textareasOf(scene)) if (!isAwaited(textarea)) release(scene, textarea);
}

/** The one of that identifier, else the one that the author edits. */
export function updateTextarea(scene: SceneNode, box: TextareaBox, identifier?: string): void {
  const textarea =
    identifier === undefined
      ? textareaEditedBy(scene, getAuthorId())
      : textareasOf(scene).findLast((candidate) => candidate.identifier === identifier);
  textarea?.setTextareaBox(box);
}

export const hasEditingTextarea = (scene: SceneNode): boolean =>
  textareasOf(scene).some(isHeldBy(getAuthorId()));

/** Only text areas whose new size is known. */
export function setTextareaFormat(
  scene: SceneNode,
  format: Partial<TextareaFormat>,
  sizeMap: TextareaSizeMap,
): void {
  for (const textarea of textareasOf(scene).filter(isHeldBy(getAuthorId()))) {
    const size = Object.hasOwn(sizeMap, textarea.identifier) ? sizeMap[textarea.identifier] : undefined;
    if (size) textarea.updateFormat(format, size);
  }
}

export function setTextareaScale(scene: SceneNode, scale: number): void {
  for (const textarea of textareasOf(scene).filter(isHeldBy(getAuthorId()))) textarea.updateScale(scale);
}

export function setTextareaFontSize(scene: SceneNode, size: number): void {
  for (const textarea of textareasOf(scene).filter(isHeldBy(getAuthorId())))
    textarea.updateScale(size / textarea.textSize);
}
