import { GenericError } from '../errors';

/**
 * Ids may hold "/", "?", "#" and "%". Encoding keeps them one piece of the address, but "." and ".."
 * mean a folder to every address parser, encoded or not.
 */
function segment(value: string | number): string {
  const text = String(value);
  if (text === '.' || text === '..') throw new GenericError(`"${text}" is no valid id`);
  return encodeURIComponent(text);
}

/** The one way to put a value into an address: path`/v1/rooms/${roomUuid}/config`. */
export const path = (pieces: TemplateStringsArray, ...values: (string | number)[]): string =>
  String.raw({ raw: pieces }, ...values.map(segment));
