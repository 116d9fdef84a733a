import { createContext } from 'react';
import type { TextareaFormat } from '../../../sync/model/index';
import type { FloatBarOptions } from './options';

/** What the float bar does to a room. */
export interface FloatBarDelegate {
  readonly options: FloatBarOptions;
  delete(): void;
  duplicate(): void;
  lockImages(locked: boolean): void;
  moveSelectedComponentsToTop(): void;
  moveSelectedComponentsToBottom(): void;
  updateTextareaFormat(format: Partial<TextareaFormat>): void;
  updateTextareaFontSize(size: number): void;
}

/** A live room provides it around its views; a replay has none, and no float bar. */
export const FloatBarDelegateContext = createContext<FloatBarDelegate | null>(null);
