import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { createCanvas, ImageData, type Canvas } from '@napi-rs/canvas';
import { REASONS, Unconvertible } from '../job';
import { Library } from './library';
import { lostLetters } from './lost-letters';
import { installedFaces } from './system-fonts';

const NEEDS_PASSWORD = 4;
/** With notes and filled-in forms, and red before blue as a canvas has it. */
const FLAGS = 0x01 | 0x10;
const PATH = 2;
const WHITE = 0xffffffff;
const PIXELS_PER_POINT = 96 / 72;

export interface Size {
  width: number;
  height: number;
}

/** A PDF whose pages can be drawn. It stays in memory until the converter's process ends. */
export class Pdf {
  readonly pageCount: number;

  private constructor(
    private readonly library: Library,
    private handle: number,
    private readonly load: () => number,
  ) {
    this.pageCount = library.c.FPDF_GetPageCount(handle);
  }

  static async open(file: string, faces = installedFaces()): Promise<Pdf> {
    const library = await Library.load(faces);
    const { size } = statSync(file);
    const at = library.c.malloc(size);
    if (!at) throw new Unconvertible(REASONS.tooLarge);
    const descriptor = openSync(file, 'r');
    readSync(descriptor, library.memory, at, size, 0);
    closeSync(descriptor);
    const load = () => library.c.FPDF_LoadMemDocument(at, size, 0);
    const handle = load();
    if (handle) return new Pdf(library, handle, load);
    throw new Unconvertible(
      library.c.FPDF_GetLastError() === NEEDS_PASSWORD ? REASONS.password : REASONS.damaged,
    );
  }

  /** `zoomFor` is told the page's size in CSS pixels, and says how many pixels each of them gets. */
  draw(index: number, zoomFor: (size: Size) => number, transparent = false): { size: Size; picture: Canvas } {
    const { c } = this.library;
    if (this.library.lacksFont) this.forgetFonts();
    const page = c.FPDF_LoadPage(this.handle, index);
    if (!page) throw new Unconvertible(REASONS.damaged);
    try {
      const size = {
        width: c.FPDF_GetPageWidth(page) * PIXELS_PER_POINT,
        height: c.FPDF_GetPageHeight(page) * PIXELS_PER_POINT,
      };
      const pixels = (length: number) => Math.max(1, Math.round(length * zoomFor(size)));
      const picture = createCanvas(pixels(size.width), pixels(size.height));
      if (transparent) this.hidePaper(page);
      this.paint(page, picture, transparent ? 0 : WHITE);
      if (this.library.lacksFont) throw new Unconvertible(REASONS.noFont(index + 1));
      this.addLostLetters(page, picture);
      return { size, picture };
    } finally {
      c.FPDF_ClosePage(page);
    }
  }

  /** An open document asks for each font once: a second page that needs a missing one would pass unnoticed. */
  private forgetFonts(): void {
    this.library.c.FPDF_CloseDocument(this.handle);
    this.library.lacksFont = false;
    this.handle = this.load();
  }

  /** An office program begins each page with a white rectangle as large as it. */
  private hidePaper(page: number): void {
    const { c } = this.library;
    const first = c.FPDFPage_GetObject(page, 0);
    if (!first || c.FPDFPageObj_GetType(first) !== PATH) return;
    const bounds = c.malloc(16);
    c.FPDFPageObj_GetBounds(first, bounds, bounds + 4, bounds + 8, bounds + 12);
    const width = this.library.memory.readFloatLE(bounds + 8) - this.library.memory.readFloatLE(bounds);
    if (width > c.FPDF_GetPageWidth(page) - 1) c.FPDFPageObj_SetIsActive(first, 0);
    c.free(bounds);
  }

  private paint(page: number, picture: Canvas, ground: number): void {
    const { c } = this.library;
    const { width, height } = picture;
    const bitmap = c.FPDFBitmap_Create(width, height, 1);
    if (!bitmap) throw new Unconvertible(REASONS.tooLarge);
    c.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, ground);
    c.FPDF_RenderPageBitmap(bitmap, page, 0, 0, width, height, 0, FLAGS);
    const at = c.FPDFBitmap_GetBuffer(bitmap);
    const pixels = new Uint8ClampedArray(c.memory.buffer, at, 4 * width * height);
    picture.getContext('2d').putImageData(new ImageData(pixels, width, height), 0, 0);
    c.FPDFBitmap_Destroy(bitmap);
  }

  /** The library leaves a blank for a letter that its font lacks. A canvas tries all fonts, and then draws a box. */
  private addLostLetters(page: number, picture: Canvas): void {
    const pen = picture.getContext('2d');
    pen.textBaseline = 'middle';
    for (const { letter, x, y, width, height, colour } of lostLetters(this.library, page, picture)) {
      pen.font = `${0.85 * height}px sans-serif`;
      pen.fillStyle = colour;
      pen.fillText(letter, x, y + height / 2, Math.max(width, height / 2));
    }
  }
}
