import { open } from 'node:fs/promises';
import { HEAD_BYTES, kindOf, PUBLISHED_TYPES, type FileKind } from '../conversion/file-kinds';

/** Up to `length` bytes from `start`, one letter for each. */
type Read = (start: number, length: number) => Promise<string>;

/** Pictures are often saved under the ending of another format, and browsers show them all the same. */
const PICTURE: FileKind[] = ['png', 'jpg', 'gif', 'bmp', 'webp'];

/** With a password, a new document is wrapped in the old format. The conversion has words for that. */
const DOCUMENT: FileKind[] = ['zip', 'compound'];

/** What a file with this ending may be. Other endings are kept as bytes, which the board doesn't open. */
const KINDS = new Map<string, FileKind[]>([
  ...['pptx', 'ppt', 'docx', 'doc'].map((ext) => [ext, DOCUMENT] as const),
  ...['png', 'jpg', 'jpeg', 'gif', 'bmp'].map((ext) => [ext, PICTURE] as const),
  ['pdf', ['pdf']],
  ['mp3', ['mp3']],
  ['mp4', ['mp4', 'm4a']],
]);

const TYPES = new Map(
  Object.entries({ ...PUBLISHED_TYPES, jpeg: PUBLISHED_TYPES.jpg, pdf: 'application/pdf' }),
);

/** A file of more pieces than this is taken on trust. */
const MAX_PIECES = 20_000;

const [JPEG_DATA, JPEG_END] = ['\xff\xda', '\xff\xd9'];
const SEARCH_BYTES = 256 * 1024;

const numberOf = (bytes: string): number =>
  Buffer.from(bytes, 'latin1').reduce((sum, byte) => sum * 256 + byte, 0);

/** A film is a row of boxes, each with its length. One of them is the index, without which nothing plays. */
async function isWholeFilm(read: Read, size: number): Promise<boolean> {
  let hasIndex = false;
  for (let at = 0, count = 0; at + 8 <= size; count++) {
    if (count > MAX_PIECES) return true;
    const box = await read(at, 16);
    const name = box.slice(4, 8);
    // 1: the length follows the name. 0: the box goes to the end.
    const stated = numberOf(box.slice(0, 4));
    at += stated === 1 ? numberOf(box.slice(8)) : stated || size - at;
    // Some cameras leave notes of their own behind the last box.
    if (at > size) return hasIndex && name !== 'mdat';
    hasIndex ||= name === 'moov';
  }
  return hasIndex;
}

async function isWholePng(read: Read, size: number): Promise<boolean> {
  for (let at = 8, count = 0; at + 8 <= size; count++) {
    const chunk = await read(at, 8);
    if (chunk.endsWith('IEND') || count > MAX_PIECES) return true;
    at += 12 + numberOf(chunk.slice(0, 4));
  }
  return false;
}

/** Segments with their lengths, then the picture's data, in which only the end looks like its mark. */
async function isWholeJpeg(read: Read, size: number): Promise<boolean> {
  let at = 2;
  // Stepping over them passes the thumbnail, which has an end mark of its own.
  for (let count = 0; at + 4 <= size; count++) {
    const head = await read(at, 4);
    if (head.startsWith(JPEG_DATA)) break;
    if (count > MAX_PIECES || head[0] !== '\xff' || head[1] === '\xff') return true;
    at += 2 + numberOf(head.slice(2));
  }
  for (; at < size; at += SEARCH_BYTES)
    if ((await read(at, SEARCH_BYTES + 1)).includes(JPEG_END)) return true;
  return false;
}

const END_CHECKS: Partial<Record<FileKind, typeof isWholePng>> = {
  mp4: isWholeFilm,
  png: isWholePng,
  jpg: isWholeJpeg,
};

async function inspect(read: Read, size: number, ext: string): Promise<string | null> {
  const allowed = KINDS.get(ext);
  if (!allowed) return null;
  const kind = kindOf(Buffer.from(await read(0, HEAD_BYTES), 'latin1'));
  if (!kind || !allowed.includes(kind)) return `This is not a .${ext} file, although its name says so`;
  const isWhole = END_CHECKS[kind];
  return !isWhole || (await isWhole(read, size)) ? null : 'The file is damaged: its end is missing';
}

/** Never a type that a browser would run. */
export const contentTypeOf = (ext: string): string =>
  TYPES.get(ext.toLowerCase()) ?? 'application/octet-stream';

/** What is wrong with an uploaded file, in words for the teacher; null when nothing is. */
export async function faultOf(
  file: string,
  announced: { ext: string; size: number },
): Promise<string | null> {
  const handle = await open(file);
  try {
    const { size } = await handle.stat();
    if (size !== announced.size) return 'Only a part of the file has arrived';
    const read: Read = async (start, length) => {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, start);
      return buffer.toString('latin1', 0, bytesRead);
    };
    return await inspect(read, size, announced.ext.toLowerCase());
  } finally {
    await handle.close();
  }
}
