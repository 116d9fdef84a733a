/*
 * Puts a new text area into the scene where the member clicks and marks it as edited by that
 * member. The text area edited until then is released first, and the same release runs when the
 * member turns from text to another appliance or when this appliance is destroyed.
 */
import { getAuthorId } from '../../engine/index';
import { TextareaShape } from '../components/textarea-shape';
import type { MemberStateRecord } from '../members/member-state';
import { declare } from '../schema/declare';
import { releaseTextareaEditedBy } from '../text/textareas';
import { ApplianceNames } from './appliance-names';
import { Gesture, type ModelMouseEvent } from './gesture';

/** Letters always have this size; other sizes are a matter of scale. */
const TEXT_SIZE = 16;

export class TextAppliance extends Gesture {
  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }

  override onMemberStateChanged(state: MemberStateRecord, previous: MemberStateRecord): void {
    super.onMemberStateChanged(state, previous);
    const hadText = previous.currentApplianceName === ApplianceNames.text;
    // A change of colour or size while text stays the current appliance must not end the editing.
    if (hadText && state.currentApplianceName !== ApplianceNames.text) this.release();
  }

  override onClick({ x, y }: ModelMouseEvent): void {
    this.release();
    const { context } = this;
    const { textSize, strokeColor } = context.getMemberState();
    const textarea = new TextareaShape(context, x, y, TEXT_SIZE, strokeColor);
    textarea.editByUserId(getAuthorId());
    // A text size of 32 becomes a scale of 32 / 16 = 2.
    if (textSize !== TEXT_SIZE) textarea.updateScale(textSize / TEXT_SIZE);
    context.scene.addComponent(textarea);
  }

  override onDestroy(): void {
    super.onDestroy();
    this.release();
  }

  private release(): void {
    releaseTextareaEditedBy(this.context.scene, getAuthorId());
  }
}

declare({ classId: 30, clazz: TextAppliance, superClass: Gesture });
