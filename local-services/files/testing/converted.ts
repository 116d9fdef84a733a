/*
 * Fetches the pages, resources and pictures that a finished conversion points to, and tells tests
 * whether LibreOffice can be run here.
 */
import { execFileSync } from 'node:child_process';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import type { ConversionStatus } from '../../../src/wire/conversion';

// Looking at what a conversion has published, as a page would: through the CDN.

export type Resources = Record<'slide' | 'layout' | 'master' | 'theme', Record<string, string>>;

export function filesOf({ progress }: ConversionStatus) {
  const base = progress.convertedFileList[0]!.conversionFileUrl.replace(/^pptx/, 'http').replace(
    /\/[^/]*$/,
    '',
  );
  const text = async (name: string) => (await fetch(`${base}/${name}`)).text();
  const json = async <T>(name: string) => JSON.parse(await text(name)) as T;
  return { base, text, json, resources: (page: number) => json<Resources>(`resources/resource${page}.json`) };
}

export const bytesAt = async (address: string) => Buffer.from(await (await fetch(address)).arrayBuffer());

/** Places are shares of the picture's width and height; colours are "rrggbbaa". */
export async function pictureAt(address: string) {
  const image = await loadImage(await bytesAt(address));
  const { width, height } = image;
  const pen = createCanvas(width, height).getContext('2d');
  pen.drawImage(image, 0, 0);
  // Without a size the area is one pixel, since a share of 0 falls back to 1: in a picture 960
  // wide, x = 0.5 reads column 480.
  const area = (x: number, y: number, across = 0, down = 0) =>
    Buffer.from(pen.getImageData(x * width, y * height, across * width || 1, down * height || 1).data);
  return { width, height, area, colourAt: (x: number, y: number) => area(x, y).toString('hex') };
}

export function hasOffice(): boolean {
  try {
    // Throws when the program can't be started or ends with an error; both count as having no
    // office.
    execFileSync('soffice', ['--version'], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}
