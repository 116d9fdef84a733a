import type { ComponentSnapshot } from '../components/appliance-component';
import type { PptRecord } from '../components/background-image';
import type { ScenePath } from '../scenes/scene-path';
import type { TextareaBox, TextareaFormat } from '../text/textarea-records';

/** One component's share of an undo or redo; one step may carry several changes. */
export interface Step {
  path?: ScenePath;
  create?: ComponentSnapshot;
  delete?: true;
  updateRect?: { x: number; y: number; width: number; height: number };
  updateTextarea?: TextareaBox;
  updateTextareaFormat?: TextareaFormat;
  cleanPPT?: true;
  setPPT?: PptRecord;
}

/** `protoKey` of a component to its step. */
export type StepMap = Record<string, Step>;

export interface Commit {
  redo: StepMap;
  undo: StepMap;
}
