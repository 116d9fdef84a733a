import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { SnapshotMark } from '../../../src/wire/recordings';
import { replaceFile } from '../../data-folder';

/** Every snapshot that a board ever had: a seek begins at the nearest one. */

const shelfIn = (folder: string): string => path.join(folder, 'snapshots');
const fileOf = (folder: string, { f, ts }: SnapshotMark): string =>
  path.join(shelfIn(folder), `${f}-${ts}.json`);

/** `text` is the model as JSON. */
export function keepForReplay(folder: string, { f, ts }: SnapshotMark, text: string): void {
  mkdirSync(shelfIn(folder), { recursive: true });
  replaceFile(fileOf(folder, { f, ts }), `{"f":${f},"ts":${ts},"d":${text}}`);
}

/** Oldest first. */
export function listSnapshots(folder: string): SnapshotMark[] {
  const names = existsSync(shelfIn(folder)) ? readdirSync(shelfIn(folder)) : [];
  const marks = names.flatMap((name) => {
    const [, f, ts] = /^(\d+)-([\d.]+)\.json$/.exec(name) ?? [];
    return f ? [{ f: Number(f), ts: Number(ts) }] : [];
  });
  return marks.sort((a, b) => a.f - b.f);
}

/** As it goes over the wire. */
export const readSnapshot = (folder: string, mark: SnapshotMark): Promise<Buffer> =>
  readFile(fileOf(folder, mark));
