/*
 * Parses the compact text of TABLE once, at import, into member lists by class id, which both
 * class declarations and the schema test read.
 */
import type { ClassEntry, Member } from '../../engine/index';
import { TABLE } from './table';

const WORD = /^(-?)(\w+)(?::(\w+)|\(([\d,]*)\))?$/;

function readMember(word: string): Member {
  const [, hidden, name = '', mode, parameters] = WORD.exec(word) ?? [];
  const isPublic = !hidden;
  if (parameters === undefined)
    return { name, type: 'property', mode: (mode ?? 'value') as Member['mode'], isPublic };
  // "73,74,0" gives [73, 74, 0]: the filter runs on strings, so "0" stays, and "()" leaves an
  // empty list.
  return { name, type: 'method', isPublic, parameters: parameters.split(',').filter(Boolean).map(Number) };
}

const words = (text: string): string[] => text.split(/\s+/).filter(Boolean);

/** The schema's classes by id. */
export const classes: Readonly<Record<number, ClassEntry>> = Object.fromEntries(
  Object.entries(TABLE).map(([id, [objectFormatId, members]]) => [
    id,
    { objectFormatId, members: words(members).map(readMember) },
  ]),
);
