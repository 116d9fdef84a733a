import type { Point } from '../../../primitives';
import { RurorozirEventKind as Kind, type RurorozirEvent } from './rurorozir-event';

/** What a screen's event proxy makes of the page's events. */
export interface EngineEvent extends RurorozirEvent {
  /** All fingers on the screen after a raw touch event, by their numbers. */
  touches?: ReadonlyMap<number, Point>;
  /** Number of the finger that it tells of. */
  finger?: number;
}

export enum PressPhase {
  Down,
  Move,
  Up,
}

const PHASES: Partial<Record<Kind, PressPhase>> = {
  [Kind.MouseDown]: PressPhase.Down,
  [Kind.MouseMove]: PressPhase.Move,
  [Kind.MouseUp]: PressPhase.Up,
  [Kind.SortedTouchStart]: PressPhase.Down,
  [Kind.SortedTouchMove]: PressPhase.Move,
  [Kind.SortedTouchEnd]: PressPhase.Up,
  [Kind.SortedTouchCancel]: PressPhase.Up,
};

/** None for what is no part of a press. */
export const phaseOf = ({ kind }: EngineEvent): PressPhase | undefined => PHASES[kind];
