import { readFileSync } from 'node:fs';
import { PDFiumModule } from '@hyzyla/pdfium';
import { chooseFace, isEastAsian } from './font-choice';
import type { Face } from './system-fonts';

/** The library's C functions by their names. Handles and addresses are numbers. */
type Functions = Record<Call, (...values: number[]) => number>;

type Call =
  | 'malloc'
  | 'free'
  | `FPDF_${'InitLibrary' | 'GetLastError' | 'GetDefaultSystemFontInfo' | 'SetSystemFontInfo'}`
  | `FPDF_${'LoadMemDocument' | 'CloseDocument' | 'GetPageCount' | 'LoadPage' | 'ClosePage' | 'RenderPageBitmap'}`
  | `FPDF_GetPage${'Width' | 'Height'}`
  | 'FPDF_PageToDevice'
  | 'FPDFPage_GetObject'
  | `FPDFPageObj_${'GetType' | 'GetBounds' | 'SetIsActive'}`
  | `FPDFBitmap_${'Create' | 'FillRect' | 'GetBuffer' | 'Destroy'}`
  | `FPDFText_${'LoadPage' | 'ClosePage' | 'CountChars' | 'GetUnicode' | 'GetTextObject' | 'GetLooseCharBox' | 'GetFillColor'}`
  | `FPDFTextObj_${'GetFont' | 'GetTextRenderMode'}`
  | `FPDFFont_${'GetIsEmbedded' | 'GetGlyphPath'}`;

type Exports = Functions & { memory: WebAssembly.Memory; __indirect_function_table: WebAssembly.Table };

/** The record through which the library asks for fonts: a version, then eight functions. */
const FONT_INFO = { bytes: 36, version: 0, mapFont: 12, getFontData: 20 };
/** "ttcf": the whole collection is wanted. */
const COLLECTION = 0x74746366;
const ROMAN = 1 << 4;

/** A table of functions takes only WebAssembly's own: this is a module that imports `callback` and exports it again. */
function asWasm(callback: (...values: number[]) => number) {
  const I32 = 0x7f;
  const type = [1, 0x60, callback.length, ...Array<number>(callback.length).fill(I32), 1, I32];
  const [header, name] = [
    [0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    [1, 'f'.charCodeAt(0)],
  ];
  const sections = { 1: type, 2: [1, ...name, ...name, 0, 0], 7: [1, ...name, 0, 0] };
  const bytes = Object.entries(sections).flatMap(([id, body]) => [Number(id), body.length, ...body]);
  const module = new WebAssembly.Module(new Uint8Array([...header, ...bytes]));
  return new WebAssembly.Instance(module, { f: { f: callback } }).exports.f as typeof callback;
}

/** PDFium, which as WebAssembly sees no files, with this machine's fonts handed in. */
export class Library {
  /** A Chinese, Japanese or Korean font was asked for, and the machine has none. */
  lacksFont = false;
  private readonly handedOut: Face[] = [];
  private readonly fontFiles = new Map<string, Buffer>();

  private constructor(
    readonly c: Exports,
    private readonly faces: Face[],
  ) {
    c.FPDF_InitLibrary();
    this.offerFonts();
  }

  static async load(faces: Face[]): Promise<Library> {
    const { wasmExports } = await PDFiumModule({});
    return new Library(wasmExports as unknown as Exports, faces);
  }

  /** Good until the next call into the library, whose memory may grow. */
  get memory(): Buffer {
    return Buffer.from(this.c.memory.buffer);
  }

  /** The table can't grow, so ours take the places of the default functions, which nothing else calls. */
  private offerFonts(): void {
    const info = this.c.FPDF_GetDefaultSystemFontInfo();
    const ours = this.c.malloc(FONT_INFO.bytes);
    this.memory.fill(0, ours, ours + FONT_INFO.bytes).writeInt32LE(1, ours + FONT_INFO.version);
    const install = (field: number, callback: (...values: number[]) => number) => {
      const place = this.memory.readUInt32LE(info + field);
      this.c.__indirect_function_table.set(place, asWasm(callback));
      this.memory.writeUInt32LE(place, ours + field);
    };
    install(FONT_INFO.mapFont, (_info, weight, italic, charset, pitch, name, _exact) =>
      this.mapFont(weight, italic, charset, pitch, name),
    );
    install(FONT_INFO.getFontData, (_info, handle, table, buffer, size) =>
      this.fontData(this.handedOut[handle - 1]!, table, buffer, size),
    );
    this.c.FPDF_SetSystemFontInfo(ours);
  }

  private mapFont(weight: number, italic: number, charset: number, pitch: number, nameAt: number): number {
    const { memory } = this;
    const name = memory.toString('latin1', nameAt, memory.indexOf(0, nameAt));
    const wanted = { name, charset, weight, italic: italic !== 0, serif: (pitch & ROMAN) !== 0 };
    const face = chooseFace(this.faces, wanted);
    this.lacksFont ||= !face && isEastAsian(wanted);
    return face ? this.handedOut.push(face) : 0;
  }

  /** The library finds a face in a collection by how much shorter than the collection it says it is. */
  private fontData({ file, offset }: Face, table: number, buffer: number, size: number): number {
    if (table !== 0 && !(table === COLLECTION && offset)) return 0;
    if (!this.fontFiles.has(file)) this.fontFiles.set(file, readFileSync(file));
    const bytes = this.fontFiles.get(file)!.subarray(table ? 0 : offset);
    if (buffer) bytes.copy(this.memory, buffer, 0, size);
    return bytes.length;
  }
}
