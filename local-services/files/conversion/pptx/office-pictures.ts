import path from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import type { Job } from '../job';
import { saveAs } from '../office';
import type { Output } from '../output';
import { putThumbnail } from '../pdf';
import { Pdf } from '../pdf/document';
import { writeSafeCopy } from '../safe-copy';
import { EMU_PER_PIXEL, type Deck } from './deck';
import { frameDeckParts, MARGIN, type PlacedFrame } from './frame-deck';

/** Pixels that the whole slide would have across: sharp on a large screen. */
const SLIDE_PIXELS = 2400;
const MAX_SIDE = 4096;
const TRANSPARENT = true;

async function printed(deck: Deck, job: Job, name: string, pages: number, changed?: Map<string, string>) {
  const copy = path.join(job.folder, `${name}.pptx`);
  writeSafeCopy(deck.file, copy, changed);
  const pdf = await Pdf.open(await saveAs(job, copy, 'pptx', 'pdf'));
  // Else pictures would land on the wrong slides.
  if (pdf.pageCount !== pages) throw new Error(`It made ${pdf.pageCount} pages of ${pages}`);
  return pdf;
}

function drawFrame(pdf: Pdf, index: number, frame: PlacedFrame, zoom: number): Promise<Buffer> {
  const { size, picture } = pdf.draw(
    index,
    (page) => Math.min(zoom, MAX_SIDE / Math.max(page.width, page.height)),
    TRANSPARENT,
  );
  const pixels = (emu: number) => Math.round((emu / EMU_PER_PIXEL) * (picture.width / size.width));
  const side = (emu: number) => Math.min(MAX_SIDE, Math.max(1, pixels(emu)));
  const cropped = createCanvas(side(frame.width), side(frame.height));
  cropped.getContext('2d').drawImage(picture, -pixels(MARGIN), -pixels(MARGIN));
  return cropped.encode('png');
}

/**
 * A PNG of each frame, in their order, from one run of the office program. The first failure is thrown
 * when the other frames have their pictures.
 */
export async function* drawFrames(
  deck: Deck,
  job: Job,
  frames: PlacedFrame[],
): AsyncGenerator<[PlacedFrame, Buffer]> {
  const pdf = await printed(deck, job, 'frames', frames.length, frameDeckParts(deck, frames));
  const zoom = SLIDE_PIXELS / (deck.width / EMU_PER_PIXEL);
  let failure: Error | undefined;
  for (const [index, frame] of frames.entries()) {
    try {
      yield [frame, await drawFrame(pdf, index, frame, zoom)];
    } catch (error) {
      failure ??= error as Error;
    }
  }
  if (failure) throw failure;
}

/** The addresses of a small picture of each slide that is shown. */
export async function drawThumbnails(deck: Deck, job: Job, count: number, output: Output): Promise<string[]> {
  const pdf = await printed(deck, job, 'thumbnails', count);
  const addresses: string[] = [];
  for (let index = 0; index < count; index++) addresses.push(await putThumbnail(pdf, index, output));
  return addresses;
}
