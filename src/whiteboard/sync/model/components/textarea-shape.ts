import type { Color } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import type { TextareaBox, TextareaFormat, TextareaSize } from '../text/textarea-records';
import { record, recordCreation } from '../undo/record';
import type { Step } from '../undo/steps';
import { Editable } from './editable';

const EMPTY_BOX: TextareaBox = { scale: 1, width: 0, height: 0, textLines: [], originalText: '' };

interface Content {
  box: TextareaBox;
  format: TextareaFormat;
}

/** Measuring a text anew is no change. */
const isSameContent = (a: Content, b: Content): boolean =>
  a.format === b.format && a.box.scale === b.box.scale && a.box.originalText === b.box.originalText;

const stepTo = ({ box, format }: Content): Step => ({ updateTextarea: box, updateTextareaFormat: format });

/** Text on the board. Its box is measured by the screen of the member who types. */
export class TextareaShape extends Editable {
  /** Of the letters before scaling. */
  declare textSize: number;
  declare textareaBox: TextareaBox;
  /** None while nobody edits. */
  declare protected stateBeforeEdited: Content | undefined;
  declare protected _editedBy: number | undefined;
  declare protected _isWaitingFirstText: boolean;
  declare protected _format: TextareaFormat;

  constructor(context: AbstractApplianceManager, x: number, y: number, textSize: number, color: Color) {
    super(context);
    this.originX = x;
    this.originY = y;
    this.textSize = textSize;
    this._isWaitingFirstText = true;
    this._format = { bold: false, italic: false, underline: false, lineThrough: false, color };
    this.recoverTextareaBox(EMPTY_BOX);
  }

  get editedBy(): number | undefined {
    return this._editedBy;
  }
  get isWaitingFirstText(): boolean {
    return this._isWaitingFirstText;
  }
  get isTextEmpty(): boolean {
    return this.textareaBox.originalText === '';
  }
  /** What has letters can be taken, also from somebody who hasn't ended it: he may have gone elsewhere. */
  override get selectable(): boolean {
    return this.editedBy === undefined || !this.isTextEmpty;
  }
  override get locked(): boolean {
    return false;
  }
  get format(): TextareaFormat {
    return this._format;
  }
  override get hitTestingBoxMargin(): number {
    return 0;
  }
  get currentScale(): number {
    return this.textareaBox.scale;
  }

  editByUserId(memberId: number): void {
    if (this.editedBy !== undefined) return;
    this._editedBy = memberId;
    this.stateBeforeEdited = this.content;
  }

  undoPreviousEdit(): void {
    if (!this.stateBeforeEdited) return;
    const { box, format } = this.stateBeforeEdited;
    this.recoverTextareaBox(box);
    this.recoverFormat(format);
  }

  /** Letters then have `scale` times their `textSize`, whatever they had before. */
  updateScale(scale: number): void {
    if (scale > 0) this.change(() => this.recoverTextareaBox({ ...this.textareaBox, scale }));
  }

  /** With the size that the text needs under the new format. */
  updateFormat(format: Partial<TextareaFormat>, size: TextareaSize): void {
    this.change(() => {
      this.recoverFormat({ ...this._format, ...format });
      this.recoverTextareaBox({ ...this.textareaBox, ...size });
    });
  }

  /** Keeps the text. An edit is one undoable step, however much was typed. */
  completeEdit(): void {
    const before = this.stateBeforeEdited;
    this._editedBy = undefined;
    this.stateBeforeEdited = undefined;
    if (!before || isSameContent(before, this.content)) return;
    if (before.box.originalText) this.recordChange(before);
    else recordCreation(this.context, this);
  }

  setTextareaBox(box: TextareaBox): void {
    this.recoverTextareaBox(box);
    if (!this.isTextEmpty) this._isWaitingFirstText = false;
  }

  recoverTextareaBox(box: TextareaBox): void {
    this.textareaBox = this.copyTextareaBox(box);
    this.width = box.width * box.scale;
    this.height = box.height * box.scale;
  }

  recoverFormat(format: TextareaFormat): void {
    this._format = format;
  }

  /** After a resize: letters grow with their box. */
  adjustToKeepUniformScale(): void {
    const { textareaBox: box } = this;
    this.keepUniformScale(box);
    if (box.width > 0) this.textareaBox = { ...box, scale: this.width / box.width };
  }

  private get content(): Content {
    return { box: this.textareaBox, format: this._format };
  }

  /** During an edit, changes belong to its one step. */
  private change(work: () => void): void {
    const before = this.content;
    work();
    if (!this.stateBeforeEdited) this.recordChange(before);
  }

  private recordChange(before: Content): void {
    const after = this.content;
    record(
      this.context,
      this.protoKey,
      () => stepTo(after),
      () => stepTo(before),
    );
  }

  /** Only what belongs into a box. */
  private copyTextareaBox({ scale, width, height, textLines, originalText }: TextareaBox): TextareaBox {
    return { scale, width, height, textLines, originalText };
  }
}

declare({ classId: 31, clazz: TextareaShape, superClass: Editable });
