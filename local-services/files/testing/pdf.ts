/**
 * Describes one page for `makePdf`, which writes a whole PDF by hand: a list of numbered objects,
 * then a table of their byte offsets, then a trailer that points to the table. `drawing` gives
 * each page's content, a filled rectangle with a line of black text on it. Text is written as hex
 * digits, so the file stays pure ASCII, and a string's length can serve as its offset in bytes.
 */
export interface PdfPage {
  text?: string;
  /** Of the whole page, as "FF0000". */
  colour?: string;
  /** Points; 720 by 405, which is 960 by 540 CSS pixels. */
  size?: [width: number, height: number];
}

const CHINESE_FONT = `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[
  <</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>
  /FontDescriptor<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[0 -200 1000 900]/ItalicAngle 0
  /Ascent 880/Descent -120/CapHeight 880/StemV 93>>>>]>>`;

const FONTS = `/Font<</Latin<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/Chinese${CHINESE_FONT}>>`;

/**
 * Works on UTF-16 units: "A" gives "41" with two digits, and "中" gives "4e2d" with four.
 */
const hex = (text: string, digits: number) =>
  text.replace(/./gs, (character) => character.charCodeAt(0).toString(16).padStart(digits, '0'));

function drawing({ text = '', colour = 'FFFFFF', size: [width, height] = [720, 405] }: PdfPage): string {
  // PDF wants shares from 0 to 1: "FF0000" becomes 1.000 0.000 0.000.
  const channels = colour.match(/../g)!.map((pair) => (parseInt(pair, 16) / 255).toFixed(3));
  // One character outside printable ASCII sends the whole line to the Chinese font, whose encoding
  // takes two bytes for each character.
  const [font, digits] = /^[ -~]*$/.test(text) ? ['Latin', 2] : ['Chinese', 4];
  return `${channels.join(' ')} rg 0 0 ${width} ${height} re f
    0 g BT /${font} 40 Tf 40 ${height - 80} Td <${hex(text, digits)}> Tj ET`;
}

/** The bytes of a PDF with one line of text on each page. No font is embedded, not even for Chinese. */
export function makePdf(sources: (string | PdfPage)[]): Uint8Array {
  const pages = sources.map((page) => (typeof page === 'string' ? { text: page } : page));
  // An object's number is its place in this list, from 1. Page i is 3 + 2i, its content 4 + 2i,
  // and the fonts come after them all: with two pages, 3 and 5, 4 and 6, and 7. A new object in
  // between would shift every reference.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, i) => `${3 + 2 * i} 0 R`).join(' ')}]>>`,
    ...pages.flatMap((page, i) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${(page.size ?? [720, 405]).join(' ')}]/Resources ${3 + 2 * pages.length} 0 R/Contents ${4 + 2 * i} 0 R>>`,
      `<</Length ${drawing(page).length}>>\nstream\n${drawing(page)}\nendstream`,
    ]),
    // One for all pages, as office programs write it.
    `<<${FONTS}>>`,
  ];
  let file = '%PDF-1.4\n';
  let index = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  objects.forEach((object, i) => {
    // The offset has to be noted before the object is added. Each entry must be exactly 20 bytes
    // long, which explains the padding and the space before the line break.
    index += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
  });
  // The table follows the objects directly, so their total length is where it starts.
  const trailer = `trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`;
  return new TextEncoder().encode(file + index + trailer);
}
