import type { ConversionType, ConvertedFile } from '../../../src/wire/conversion';

export interface ConversionRequest {
  /** Absolute path of the stored upload. */
  file: string;
  /** The ending of the name that it came with, without the dot. */
  ext: string;
  type: ConversionType;
  /** Asks for a small picture of each page. */
  preview?: boolean;
  /** How fine the pictures of pages are; 1 is 1600 pixels along the longer side. */
  scale?: number;
  /** "png", "jpg", "jpeg" or "webp". */
  outputFormat?: string;
}

export interface Limits {
  /** For the whole conversion. */
  timeMs: number;
  /** For one run of the office program. */
  officeMs: number;
  memoryBytes: number;
  /** Files in an archive. */
  entries: number;
  /** What an archive holds, and also what is made of it. */
  unpackedBytes: number;
  pages: number;
  /** What a slide may give a page to do, in boxes (`pptx/effort.ts`). */
  slideEffort: number;
}

export const LIMITS: Limits = {
  timeMs: 600_000,
  officeMs: 180_000,
  memoryBytes: 2 * 2 ** 30,
  // A slide with notes takes four, and its pictures come on top.
  entries: 10_000,
  unpackedBytes: 2 ** 30,
  pages: 1000,
  // Full slides of lectures stay under 1000, and a map of 3000 counties under 15,000. This takes some seconds.
  slideEffort: 20_000,
};

/** What the converter's process is told. */
export interface Job extends ConversionRequest {
  uuid: string;
  /** The only place where it writes. It leaves the folder `uuid` and the package `uuid`.zip there. */
  folder: string;
  /** The address that the folder `uuid` will have. */
  address: string;
  /** The office program's command; null when it is switched off. */
  office: string | null;
  limits: Limits;
}

/** What it tells while it works. */
export interface Reporter {
  progress(done: number, total: number): void;
  /** A line for the person who runs the services. */
  advise(line: string): void;
}

export type Outcome = { pages: ConvertedFile[] } | { reason: string; fault?: string };

export type Report = { done: number; total: number } | { advice: string } | Outcome;

/** The file is at fault, not we: the message is for the teacher. */
export class Unconvertible extends Error {}

export const REASONS = {
  empty: 'The file is empty.',
  damaged: 'The file is damaged. Save it again and upload the new copy.',
  password: 'The file is protected by a password. Save a copy without one and upload that.',
  unreadable: "The file can't be opened: it is damaged, or protected by a password.",
  notWhatItSays: (ext: string) => `The file is not a .${ext} file, although its name says so.`,
  unknownKind: 'Only .pptx, .ppt, .pdf, .docx and .doc files can be converted.',
  noSlides: 'The presentation has no slides to show.',
  tooLarge: 'The file holds too much to be converted. Split it into smaller ones.',
  tooManyPages: (most: number) => `The file has more than ${most} pages. Split it into smaller ones.`,
  tooFull: (slide: number) =>
    `Slide ${slide} holds too much to be shown in a class. Spread it over several slides, or put a picture of it in its place.`,
  tooSlow: 'The conversion took too long. Split the file into smaller ones.',
  noOffice: (ext: string) =>
    `This server has no office program to read .${ext} files. Save the file as ${ext === 'ppt' ? '.pptx' : 'PDF'} and upload that.`,
  noFont: (page: number) =>
    `Page ${page} needs a font that is neither in the file nor on this server. Save the PDF with its fonts embedded.`,
  busy: 'Too many files are waiting to be converted. Try again in a few minutes.',
  interrupted: 'The server was stopped during the conversion. Upload the file again.',
  diskFull: "The server's disk is full.",
  unknown: "The file couldn't be converted.",
};
