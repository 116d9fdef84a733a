import { randomUUID } from 'node:crypto';
import path from 'node:path';
import type { BoardSlice } from '../../../src/wire/board';
import { readIfThere, replaceFile } from '../../data-folder';

export interface StoredSlice {
  uuid: string;
  beginTimestamp: number;
  /** Its frames reach up to those of the next slice. */
  beginFrame: number;
  /** None while it lasts, or when the process died during it. */
  endTimestamp?: number;
}

const fileIn = (folder: string): string => path.join(folder, 'slices.json');

/** Oldest first. */
export const readSlices = (folder: string): StoredSlice[] =>
  JSON.parse(String(readIfThere(fileIn(folder)) ?? '[]')) as StoredSlice[];

/** A slice before it in which nothing has happened is forgotten. */
export function beginSlice(folder: string, roomUUID: string, beginFrame: number, now: number): BoardSlice {
  const slice = { uuid: randomUUID(), beginTimestamp: now };
  const earlier = readSlices(folder).filter((other) => other.beginFrame < beginFrame);
  replaceFile(fileIn(folder), JSON.stringify([...earlier, { ...slice, beginFrame }]));
  return { ...slice, roomUUID };
}

export function endSlice(folder: string, { uuid }: BoardSlice, endTimestamp: number): void {
  const slices = readSlices(folder).map((slice) =>
    slice.uuid === uuid ? { ...slice, endTimestamp } : slice,
  );
  replaceFile(fileIn(folder), JSON.stringify(slices));
}
