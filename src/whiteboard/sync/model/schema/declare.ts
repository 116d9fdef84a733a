import { declareClass, type ClassDeclaration } from '../../engine/index';
import { classes } from './classes';

/** Declares a class of the model with the members that the schema gives its id. */
export function declare(declaration: Omit<ClassDeclaration, 'members'>): void {
  declareClass({ ...declaration, members: classes[declaration.classId]!.members });
}
