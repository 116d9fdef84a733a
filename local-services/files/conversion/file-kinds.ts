/** All that a package may hold beside its XML and JSON: what browsers show or play, and can't run. */
export const PUBLISHED_TYPES = {
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  mp3: 'audio/mpeg',
  aac: 'audio/aac',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  mp4: 'video/mp4',
  webm: 'video/webm',
};

export type PublishedKind = keyof typeof PUBLISHED_TYPES;

/** "compound" is the container of the old office formats, and of new ones that have a password. */
export type FileKind = PublishedKind | 'metafile' | 'svg' | 'tiff' | 'zip' | 'compound' | 'pdf';

/** How much of a file's beginning `kindOf` wants to see. */
export const HEAD_BYTES = 1024;

/** Against the bytes as hexadecimal text. */
const SIGNATURES: [FileKind, RegExp][] = [
  ['png', /^89504e470d0a1a0a/],
  ['jpg', /^ffd8ff/],
  ['gif', /^474946383[79]61/],
  ['bmp', /^424d.{8}00000000/],
  ['webp', /^52494646.{8}57454250/],
  ['wav', /^52494646.{8}57415645/],
  ['m4a', /^.{8}667479704d344120/],
  ['mp4', /^.{8}(66747970|6d6f6f76|6d646174|77696465)/],
  ['webm', /^1a45dfa3/],
  ['ogg', /^4f676753/],
  ['flac', /^664c6143/],
  ['aac', /^fff[0189]/],
  ['mp3', /^(494433|ff[ef][2-7a-d])/],
  // Enhanced, placeable, plain, and packed.
  ['metafile', /^(01000000.{72}20454d46|d7cdc69a|0[12]000900|1f8b08)/],
  ['tiff', /^(49492a00|4d4d002a)/],
  ['zip', /^504b(0304|0506)/],
  ['compound', /^d0cf11e0a1b11ae1/],
];

/** What a file is by its first bytes. Its name may say anything. */
export function kindOf(head: Buffer): FileKind | undefined {
  const hex = head.toString('hex', 0, 48);
  const signed = SIGNATURES.find(([, signature]) => signature.test(hex));
  if (signed) return signed[0];
  const text = head.toString('latin1', 0, HEAD_BYTES);
  if (text.includes('%PDF-')) return 'pdf';
  return /<svg[\s>]/.test(text) && !/<html/i.test(text) ? 'svg' : undefined;
}

export const isPublished = (kind: FileKind | undefined): kind is PublishedKind =>
  kind !== undefined && kind in PUBLISHED_TYPES;
