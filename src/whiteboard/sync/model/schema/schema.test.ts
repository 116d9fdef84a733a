/*
 * Compares the parsed schema with the classes registered under its ids, then pins a few parsed
 * entries of different kinds.
 */
import { expect, it } from 'vitest';
import { classWithId } from '../../engine/declaration';
import library from '../index';
import { classes } from './classes';

/** The nearest definition of a member, the base classes' included. */
function definitionOf(prototype: object, name: string): PropertyDescriptor | undefined {
  for (let p: object | null = prototype; p; p = Object.getPrototypeOf(p) as object | null) {
    const found = Object.getOwnPropertyDescriptor(p, name);
    if (found) return found;
  }
  return undefined;
}

it('every class has the members that the schema promises to its callers', () => {
  // Ids run from 0 to 44 without a gap; integer keys are listed in ascending order, so the order
  // of the table's text doesn't matter.
  expect(Object.keys(classes).map(Number)).toEqual(Array.from({ length: 45 }, (_, id) => id));
  expect(library.descriptor.classes).toBe(classes);
  const missing = Object.entries(classes).flatMap(([id, { members }]) => {
    const { clazz } = classWithId(Number(id));
    return members
      .filter(({ name, isPublic }) => isPublic && name !== 'identifier')
      .filter(({ name, type, mode }) => {
        // Reading the descriptor doesn't run a getter, which on a bare prototype would find no
        // instance state.
        const found = definitionOf(clazz.prototype as object, name);
        if (type === 'method') return typeof found?.value !== 'function';
        // Synced values count only as accessors: a plain data property is missing here, and so is
        // a getter without a setter unless the mode is readonly.
        return !found?.get || (mode !== 'readonly' && !found.set);
      })
      .map(({ name }) => `${clazz.name}.${name}`);
  });
  expect(missing).toEqual([]);
});

it('reads the table as it is meant', () => {
  expect(classes[44]!.objectFormatId).toBe(9);
  expect(classes[3]!.members.find(({ name }) => name === 'putScenes')?.parameters).toEqual([73, 74, 0]);
  expect(classes[7]!.members[1]).toMatchObject({ name: '_memberId', mode: 'value', isPublic: false });
  expect(classes[2]!.members.slice(2, 4).map(({ mode }) => mode)).toEqual(['accessible', 'accessible']);
});
