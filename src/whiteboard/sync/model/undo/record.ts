/*
 * Turns the creation or deletion of a component into two opposite steps and hands them to the
 * executor hub of the board.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { Editable } from '../components/editable';
import type { Step } from './steps';

/** Notes one change for the author's undo, when the author records at all. */
export function record(
  context: AbstractApplianceManager,
  protoKey: string,
  redo: () => Step,
  undo: () => Step,
): void {
  const hub = context.executorHub;
  // Both functions run here and nowhere else, so no snapshot is taken while recording is off.
  if (hub?.enable) hub.commit(protoKey, redo(), undo());
}

export const recordCreation = (context: AbstractApplianceManager, component: Editable): void =>
  record(
    context,
    component.protoKey,
    () => ({ create: component.snapshot() }),
    () => ({ delete: true }),
  );

export const recordDeletion = (context: AbstractApplianceManager, component: Editable): void =>
  record(
    context,
    component.protoKey,
    () => ({ delete: true }),
    () => ({ create: component.snapshot() }),
  );
