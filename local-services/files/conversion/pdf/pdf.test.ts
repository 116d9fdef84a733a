/*
 * Tests the way from a PDF to pictures, once through running services and otherwise on Pdf
 * directly. The services are started once and shared, whereas a PDF opened directly lies in a
 * temporary folder that is removed when its test finishes. Drawn text is judged by the number of
 * dark pixels, not by its exact shape.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { Running } from '../../../main';
import { startServices, temporaryFolder } from '../../../testing/services';
import { pictureAt } from '../../testing/converted';
import { makePdf } from '../../testing/pdf';
import { publishDeck } from '../../testing/publish';
import { REASONS } from '../job';
import { Pdf } from './document';
import { chooseFace } from './font-choice';
import { installedFaces, type Face } from './system-fonts';

const CHINESE = { name: 'STSong-Light', charset: 134, weight: 400, italic: false, serif: true };

let running: Running;
beforeAll(async () => void (running = await startServices()));
afterAll(() => running.close());

function open(bytes: Uint8Array, faces: Face[]): Promise<Pdf> {
  const { folder, remove } = temporaryFolder();
  onTestFinished(remove);
  writeFileSync(path.join(folder, 'a.pdf'), bytes);
  return Pdf.open(path.join(folder, 'a.pdf'), faces);
}

/** How many pixels of a page are dark. */
function inkOn(pdf: Pdf, index: number): number {
  const pixels = pdf.draw(index, () => 1).picture.data();
  // Four bytes make a pixel and only the first is compared, so a pixel counts once at most.
  return pixels.filter((value, at) => at % 4 === 0 && value < 128).length;
}

test('each page becomes a picture that is finer than its size on the board', async () => {
  const pdf = makePdf([{ colour: 'FF0000' }, { colour: '0000FF', size: [300, 600] }]);
  const { scenes } = await publishDeck(running, pdf, 'PDF', { scale: 1.2, preview: true });
  const seen = scenes.map(async ({ ppt }) => {
    const [page, small] = await Promise.all([pictureAt(ppt.src), pictureAt(ppt.previewURL!)]);
    return [ppt.width, ppt.height, page.width, page.height, page.colourAt(0.5, 0.5), small.width];
  });
  // The longer side is 1600 × 1.2 = 1920 in both pictures. The second page is half as wide as
  // high, which gives 960, and a preview 160 wide.
  expect(await Promise.all(seen)).toEqual([
    [960, 540, 1920, 1080, 'ff0000ff', 320],
    [400, 800, 960, 1920, '0000ffff', 160],
  ]);
});

test("Chinese text without its font is drawn in one of the machine's", async ({ skip }) => {
  const faces = installedFaces();
  skip(!chooseFace(faces, CHINESE), 'this machine has no Chinese font');
  const pdf = await open(makePdf(['一', '赢']), faces);
  // Two empty boxes would be alike.
  expect(inkOn(pdf, 0)).toBeGreaterThan(20);
  // The first sign is a single stroke and the second has many, so a real font leaves far more ink
  // on the second page.
  expect(inkOn(pdf, 1)).toBeGreaterThan(3 * inkOn(pdf, 0));
});

test('on a machine without such a font each page that needs it is refused, and no other', async () => {
  const pdf = await open(makePdf(['Latin needs none', '你', 'Nor does this', '好']), []);
  // Pages that can be drawn alternate with refused ones, so index 2 also shows that a refusal
  // doesn't stick. The message counts pages from 1, hence index + 2 for the page at index + 1.
  for (const index of [0, 2]) {
    expect(inkOn(pdf, index)).toBeGreaterThan(0);
    expect(() => inkOn(pdf, index + 1)).toThrow(REASONS.noFont(index + 2));
  }
});

test('a letter that the stand-in for its font lacks is still drawn', async () => {
  // The replacement keeps the font's name and makes code 65, the "A", stand for a Cyrillic letter.
  const cyrillic = Buffer.from(makePdf(['. .', '. A .']))
    .toString()
    .replaceAll('/Helvetica', '$&/Encoding<</Differences[65/afii10024]>>');
  const pdf = await open(Buffer.from(cyrillic), []);
  // Both pages have the two dots, so the additional ink must come from the letter.
  expect(inkOn(pdf, 1)).toBeGreaterThan(inkOn(pdf, 0) + 50);
});
