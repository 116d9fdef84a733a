/*
 * Completes the register once, when the module loads, and looks up the definition of a model
 * object by its class id. The definitions are shared by all hubs, while each hub lists the engines
 * for its own render kind. The registrations are imported for their effect alone and must run
 * before the register is completed.
 */
import { findClassId } from '../../../sync/engine/index';
import type { AbstractRenderEngine } from '../../engine/index';
import { RenderEngine } from './engine-kind';
import { register, type DefinitionRecord } from './register';
import './registrations';

const definitions = new Map<number, DefinitionRecord>(
  register.complete().map((record) => [findClassId(record.payloadType as never), record]),
);

/** The engines and definitions of one displayer. */
export class EnginesHub {
  /** The engines by their names. */
  readonly engines = register;
  /** What each of its screens is made of. */
  readonly enginesList: readonly AbstractRenderEngine[];

  constructor(kind: RenderEngine) {
    this.enginesList = Object.freeze(register.engines(kind));
  }

  findDefinition(classId: number): DefinitionRecord | undefined {
    return definitions.get(classId);
  }
}

export function findDefinition(
  hub: Pick<EnginesHub, 'findDefinition'>,
  modelObject: object,
): DefinitionRecord {
  const classId = findClassId(modelObject);
  // A negative id stands for no class at all; a valid id without a record belongs to a class that
  // signed in no renderer.
  if (classId < 0) throw new Error(`find invalid class id ${classId}`);
  const record = hub.findDefinition(classId);
  if (!record) throw new Error(`cannot find appliance class with class id ${classId}`);
  return record;
}
