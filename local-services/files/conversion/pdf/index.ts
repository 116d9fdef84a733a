/*
 * Turns a PDF into one picture per page, with a small preview of each if the job wants it. The
 * document is opened and its page count checked before anything is drawn. The pages then go one
 * after another through drawing, encoding and the output, so the returned list keeps their order.
 */
import type { Canvas } from '@napi-rs/canvas';
import type { ConvertedFile } from '../../../../src/wire/conversion';
import { REASONS, Unconvertible, type Job, type Reporter } from '../job';
import type { Output } from '../output';
import { Pdf, type Size } from './document';

/** Pixels of a page's longer side at scale 1: however small its paper, it fills the board. */
const LONGER_SIDE = 1600;
const [LEAST_SCALE, MOST_SCALE] = [0.25, 2.5];
/**
 * Bounds the longer side, so the preview of a page of 300 by 600 is only 160 wide.
 */
const THUMBNAIL_WIDTH = 320;

async function encode(picture: Canvas, format: string | undefined): Promise<[ending: string, bytes: Buffer]> {
  if (format === 'jpg' || format === 'jpeg') return ['jpg', await picture.encode('jpeg', 90)];
  if (format === 'webp') return ['webp', await picture.encode('webp', 90)];
  return ['png', await picture.encode('png')];
}

const fitting = (side: number) => (size: Size) => side / Math.max(size.width, size.height);

/** Gives its address. */
export async function putThumbnail(pdf: Pdf, index: number, output: Output): Promise<string> {
  const { picture } = pdf.draw(index, fitting(THUMBNAIL_WIDTH));
  return output.put(`preview/${index + 1}.png`, await picture.encode('png'));
}

/** A picture of each page. */
export async function convertPdf(file: string, job: Job, output: Output, reporter: Reporter) {
  const pdf = await Pdf.open(file);
  const { pageCount } = pdf;
  if (pageCount < 1) throw new Unconvertible(REASONS.empty);
  if (pageCount > job.limits.pages) throw new Unconvertible(REASONS.tooManyPages(job.limits.pages));
  // A missing or zero scale counts as 1. A scale of 1.2 makes the longer side 1920 pixels, and 10
  // is cut to 2.5, which makes it 4000.
  const scale = Math.min(MOST_SCALE, Math.max(LEAST_SCALE, job.scale || 1));
  const pages: ConvertedFile[] = [];
  for (let index = 0; index < pageCount; index++) {
    reporter.progress(index, pageCount);
    const { size, picture } = pdf.draw(index, fitting(LONGER_SIDE * scale));
    const [ending, bytes] = await encode(picture, job.outputFormat);
    // The page's own size, not the picture's; a side that rounds to 0 becomes 1.
    pages.push({
      width: Math.max(1, Math.round(size.width)),
      height: Math.max(1, Math.round(size.height)),
      conversionFileUrl: output.put(`${index + 1}.${ending}`, bytes),
      preview: job.preview ? await putThumbnail(pdf, index, output) : '',
    });
  }
  return pages;
}
