/*
 * Finds the fonts of this machine by reading a few tables of each font file. The folders are
 * searched for files by their endings, each file is opened to find where its faces begin, and each
 * face is read through a small function bound to the open file. An error in one face drops its
 * whole file, but the search goes on with the next.
 */
import { closeSync, fstatSync, openSync, readdirSync, readSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

/** One face of a font file of this machine. */
export interface Face {
  file: string;
  /** Where it begins in a collection; 0 in a file of one face. */
  offset: number;
  /** Small letters, without blanks. */
  family: string;
  weight: number;
  italic: boolean;
  /** One bit for each Windows code page that it covers. */
  codePages: number;
}

const FOLDERS = [
  '/usr/share/fonts',
  '/usr/local/share/fonts',
  '/System/Library/Fonts',
  '/Library/Fonts',
  ...['.fonts', '.local/share/fonts', 'Library/Fonts'].map((folder) => path.join(homedir(), folder)),
  ...(process.env.WINDIR ? [path.join(process.env.WINDIR, 'Fonts')] : []),
];

const FAMILY_NAME = 1;
const WINDOWS = 3;
const ENGLISH = 0x409;

type Read = (position: number, length: number) => Buffer;

/**
 * Families and wanted names both pass through this, so "Times New Roman" and "TimesNewRoman" meet
 * as "timesnewroman".
 */
export const plainName = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, '');

function familyIn(names: Buffer): string {
  // Records of 12 bytes follow a head of 6, which holds their count at byte 2 and the start of the
  // texts at byte 4.
  for (let at = 6; at < 6 + 12 * names.readUInt16BE(2); at += 12) {
    const field = (index: number) => names.readUInt16BE(at + 2 * index);
    if (field(0) !== WINDOWS || field(2) !== ENGLISH || field(3) !== FAMILY_NAME) continue;
    const start = names.readUInt16BE(4) + field(5);
    // These names have two bytes to a letter. Read as latin1, the zero byte before each Latin
    // letter becomes a character that plainName drops.
    return plainName(names.toString('latin1', start, start + field(4)));
  }
  return '';
}

function faceAt(file: string, read: Read, offset: number): Face {
  const directory = read(offset + 12, 16 * read(offset + 4, 2).readUInt16BE());
  const table = (tag: string) => {
    const at = directory.indexOf(tag);
    // Positions count from the start of the file, even in a collection, so the face's offset isn't
    // added.
    return read(directory.readUInt32BE(at + 8), directory.readUInt32BE(at + 12));
  };
  // A table that ends before byte 82 makes the last of these reads throw.
  const metrics = table('OS/2');
  return {
    file,
    offset,
    family: familyIn(table('name')),
    weight: metrics.readUInt16BE(4),
    italic: (metrics.readUInt16BE(62) & 1) === 1,
    codePages: metrics.readUInt32BE(78),
  };
}

function facesOf(file: string): Face[] {
  const descriptor = openSync(file, 'r');
  try {
    const { size } = fstatSync(descriptor);
    const read: Read = (position, length) => {
      // The length may come from a damaged file, so it is capped at the file's size. The cut to
      // what was really read makes later reads past the end throw instead of finding zeros.
      const bytes = Buffer.alloc(Math.min(length, size));
      return bytes.subarray(0, readSync(descriptor, bytes, 0, bytes.length, position));
    };
    const head = read(0, 12);
    if (head.toString('latin1', 0, 4) !== 'ttcf') return [faceAt(file, read, 0)];
    const offsetOf = (index: number) => read(12 + 4 * index, 4).readUInt32BE();
    return Array.from({ length: head.readUInt32BE(8) }, (_, index) => faceAt(file, read, offsetOf(index)));
  } finally {
    closeSync(descriptor);
  }
}

/** A folder that isn't there, or a file that is no font, has nothing to offer. */
function orNothing<T>(list: () => T[]): T[] {
  try {
    return list();
  } catch {
    return [];
  }
}

/**
 * Sorting makes the order within a folder independent of the file system; chooseFace takes the
 * earlier of two equally good faces.
 */
export const installedFaces = (): Face[] =>
  FOLDERS.flatMap((folder) =>
    orNothing(() => readdirSync(folder, { recursive: true, encoding: 'utf8' }))
      .filter((name) => /\.(ttf|ttc|otf|otc)$/i.test(name))
      .sort()
      .flatMap((name) => orNothing(() => facesOf(path.join(folder, name)))),
  );
