import type { Color } from '../../../primitives';

export interface TextareaSize {
  scale: number;
  width: number;
  height: number;
}

/** The measured box of a text area, with its text as typed and as broken into lines. */
export interface TextareaBox extends TextareaSize {
  textLines: readonly string[];
  originalText: string;
}

export interface TextareaFormat {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  lineThrough: boolean;
  color: Color;
}

/** Identifier of a text area to the size that it needs under a new format. */
export type TextareaSizeMap = Record<string, TextareaSize>;
