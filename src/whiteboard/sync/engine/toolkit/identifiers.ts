import type { BoardFrame } from '../../../../wire/board';

/** Each call gives the identifier of the next object. */
type IdentifierGenerator = () => string;

export function createIdentifierGenerator(scopeId: string, beginObjectId: number): IdentifierGenerator {
  let n = beginObjectId;
  return () => `${scopeId}.${n++}`;
}

/** One running number for each author. No image counts like this: a re-run that makes more objects would collide. */
export const createV0IdentifierGenerator = (
  authorId: number,
  beginGenerationId: number,
): IdentifierGenerator => createIdentifierGenerator(String(authorId), beginGenerationId);

/** What the identifiers of all objects that a frame makes begin with. */
export const scopeOf = (frame: BoardFrame): string => `${frame.a}.${'c' in frame ? frame.c : frame.k}`;

/** Names the objects that a frame makes, in their order, without running it. */
export const idGeneratorWithFrame = (
  frame: BoardFrame & { beginGenerationId?: number },
): IdentifierGenerator =>
  frame.beginGenerationId === undefined
    ? createIdentifierGenerator(scopeOf(frame), 0)
    : createV0IdentifierGenerator(frame.a, frame.beginGenerationId);
