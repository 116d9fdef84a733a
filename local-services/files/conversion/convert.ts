import { closeSync, copyFileSync, createReadStream, openSync, readSync } from 'node:fs';
import path from 'node:path';
import type { ConvertedFile } from '../../../src/wire/conversion';
import { HEAD_BYTES, kindOf, type FileKind } from './file-kinds';
import { REASONS, Unconvertible, type Job, type Reporter } from './job';
import { NoOffice, OFFICE_ADVICE, saveAs, type OfficeFormat } from './office';
import { OfficeFile } from './office-file';
import { Output } from './output';
import { convertDeck } from './pptx';
import { writeSafeCopy } from './safe-copy';

type Format = OfficeFormat | 'pdf';

const CONTAINERS: Record<Format, FileKind> = {
  pptx: 'zip',
  docx: 'zip',
  ppt: 'compound',
  doc: 'compound',
  pdf: 'pdf',
};

/** The root of the main part, and the name of the main stream. */
const ROOTS = { pptx: 'presentation', docx: 'document' };
const STREAMS = { ppt: 'PowerPoint Document', doc: 'WordDocument' };

const isFormat = (ext: string): ext is Format => Object.hasOwn(CONTAINERS, ext);

function headOf(file: string): Buffer {
  const descriptor = openSync(file, 'r');
  const head = Buffer.alloc(HEAD_BYTES);
  const length = readSync(descriptor, head);
  closeSync(descriptor);
  return head.subarray(0, length);
}

/** A compound file lists its streams in records of 128 bytes, so no name lies across two chunks. */
async function hasStream(file: string, name: string): Promise<boolean> {
  const wanted = Buffer.from(`${name}\0`, 'utf16le');
  for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>)
    if (chunk.includes(wanted)) return true;
  return false;
}

/** The job's format, once the file has shown to be one of it. */
async function checkedFormat({ file, ext }: Job): Promise<Format> {
  const format = ext.toLowerCase();
  if (!isFormat(format)) throw new Unconvertible(REASONS.unknownKind);
  const head = headOf(file);
  if (!head.length) throw new Unconvertible(REASONS.empty);
  const kind = kindOf(head);
  if (kind === 'compound' && (await hasStream(file, 'EncryptedPackage')))
    throw new Unconvertible(REASONS.password);
  const isOld = format === 'doc' || format === 'ppt';
  if (kind !== CONTAINERS[format] || (isOld && !(await hasStream(file, STREAMS[format]))))
    throw new Unconvertible(REASONS.notWhatItSays(format));
  return format;
}

function openChecked(job: Job, file: string, format: keyof typeof ROOTS): OfficeFile {
  const opened = new OfficeFile(file, job.limits);
  if (!opened.archive.find('_rels/.rels')) throw new Unconvertible(REASONS.notWhatItSays(format));
  const root = opened.xml(opened.mainPart);
  if (!root) throw new Unconvertible(REASONS.damaged);
  if (root.localName !== ROOTS[format]) throw new Unconvertible(REASONS.notWhatItSays(format));
  return opened;
}

/** The office program gets a copy: it writes beside the file that it opens. */
function throughOffice(job: Job, format: OfficeFormat, to: 'pdf' | 'pptx'): Promise<string> {
  const copy = path.join(job.folder, `upload.${format}`);
  if (format === 'doc' || format === 'ppt') copyFileSync(job.file, copy);
  else writeSafeCopy(openChecked(job, job.file, format), copy);
  return saveAs(job, copy, format, to);
}

async function pagesOf(job: Job, output: Output, reporter: Reporter): Promise<ConvertedFile[]> {
  const format = await checkedFormat(job);
  if (job.type === 'dynamic' && (format === 'pptx' || format === 'ppt')) {
    const deck = format === 'pptx' ? job.file : await throughOffice(job, format, 'pptx');
    return convertDeck(openChecked(job, deck, 'pptx'), job, output, reporter);
  }
  const pdf = format === 'pdf' ? job.file : await throughOffice(job, format, 'pdf');
  // Most decks need neither the PDF library nor a canvas.
  const { convertPdf } = await import('./pdf');
  return convertPdf(pdf, job, output, reporter);
}

/** Does a job. What is the file's fault is thrown as `Unconvertible`. */
export async function convert(job: Job, reporter: Reporter): Promise<ConvertedFile[]> {
  const output = new Output(job);
  try {
    return await pagesOf(job, output, reporter);
  } catch (error) {
    if (error instanceof NoOffice) reporter.advise(OFFICE_ADVICE);
    throw error;
  } finally {
    output.close();
  }
}
