/*
 * Draws small slides in a browser and measures the text on the page. The first group gives XML
 * alone and lets the browser break the lines, the second adds a JSON file of finished lines that
 * takes the place of the XML's text, and the last is about the width and loading of fonts. The
 * layout cases share one box, 100 to 500 across and 0 to 200 down, so the expected pixels can be
 * worked out by hand.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { emu } from '../../../../local-services/files/testing/shapes';
import { loadSubsetFonts, type WrapParagraph, type WrapRun } from '../document';
import { paragraph, run, servePackage, sp, xfrm, type PackageSource } from '../document/testing/package';
import { boxOf, show } from '../shapes/testing/show';
import { fontStack } from './font-stack';

/**
 * With zero insets the text starts at the box's very edge, so measured places need no padding
 * taken off.
 */
const bodyPr = (content = '', attributes = '') =>
  `<a:bodyPr lIns="0" tIns="0" rIns="0" bIns="0" ${attributes}>${content}</a:bodyPr>`;
const inBox = (body: string): PackageSource => ({
  slide: { shapes: sp(2, { properties: xfrm([100, 0, 400, 200]), body }) },
});
const sized = (points: number, font = 'Arial') =>
  `<a:rPr sz="${points * 100}"><a:latin typeface="${font}"/></a:rPr>`;
const rightOf = (element: Element) => Math.round(element.getBoundingClientRect().right);

describe('text that the browser lays out', () => {
  // 30 points are 40 pixels, and a line is 1.2 times that.
  test.each([
    ['a line', '', run('a', sized(30)), 48],
    ['fonts of other measures', '', run('a', sized(30, 'Calibri')) + run('b', sized(30, 'Courier New')), 48],
    ['raised text', '', run('a', sized(30)) + run('2', '<a:rPr sz="3000" baseline="30000"/>'), 48],
    ['a blank line without a size', '', '<a:endParaRPr/>', 48],
    ['a break at the end', '', `${run('a')}<a:br/>`, 96],
    ['spacing in lines', '', `<a:pPr><a:lnSpc><a:spcPct val="150000"/></a:lnSpc></a:pPr>${run('a')}`, 72],
    ['spacing in points', '', `<a:pPr><a:lnSpc><a:spcPts val="1500"/></a:lnSpc></a:pPr>${run('a')}`, 20],
    ['text shrunk to fit', '<a:normAutofit fontScale="62500" lnSpcReduction="20000"/>', run('a'), 24],
  ])('the height of %s', async (_name, fit, content, height) => {
    // Gives 30 points to text without a size of its own, the blank line included. Spacing of 150%
    // makes 48 × 1.5 = 72, and 15 points are 20 pixels. Shrunk text has a size of 40 × 0.625 = 25
    // pixels and lines of 1.2 × 0.8 times that, which makes 24.
    const list = '<a:lstStyle><a:lvl1pPr><a:defRPr sz="3000"/></a:lvl1pPr></a:lstStyle>';
    const { all } = await show(inBox(`${bodyPr(fit)}${list}<a:p>${content}</a:p>${paragraph('next')}`));
    expect(Math.abs(all('li')[0]!.getBoundingClientRect().height - height)).toBeLessThan(0.1);
  });

  test('lists count on across deeper levels and begin again after plain text; symbol bullets are Unicode', async () => {
    // The negative indent hangs the bullet 60 pixels left of the text, hence 100 and 160 at the
    // end.
    const item = (level: number, bullet: string) =>
      paragraph('x', `<a:pPr lvl="${level}" marL="${emu(60)}" indent="${emu(-60)}">${bullet}</a:pPr>`);
    const [top, inner] = [
      item(0, '<a:buAutoNum type="romanUcPeriod" startAt="3"/>'),
      item(1, '<a:buAutoNum type="alphaLcParenR"/>'),
    ];
    // Each string closes the `typeface` attribute and opens a second element, so that one template
    // yields both the bullet's font and its character.
    const signs = ['Wingdings"/><a:buChar char="Ø', 'Symbol"/><a:buChar char="&#xF0B7;'].map((sign) =>
      item(0, `<a:buFont typeface="${sign}"/>`),
    );
    // The inner list counts a, b and starts at a again below IV, while the plain item sends the
    // outer list back to its `startAt` of 3.
    const { all, text } = await show(
      inBox(bodyPr() + [top, inner, inner, top, inner, item(0, '<a:buNone/>'), top, ...signs].join('')),
    );
    // Cutting the last character removes the item's own x and leaves just the bullet.
    expect(all('li').map((li) => li.textContent.slice(0, -1))).toEqual([
      'III.',
      'a)',
      'b)',
      'IV.',
      'a)',
      '',
      'III.',
      '➢',
      '•',
    ]);
    expect([boxOf(text('•'))[0], boxOf(text('x'))[0]]).toEqual([100, 160]);
  });

  test("tabs stop where the paragraph says, and a field shows the slide's number in its author's deck", async () => {
    // Stops count from the box's edge at 100, not from the margin of 20, hence 170 and 350. The
    // third tab lies past the last stop and goes to the next multiple of the usual 914400 EMU, or
    // 96 pixels: 100 + 288 = 388.
    const stops = `<a:pPr marL="${emu(20)}"><a:tabLst><a:tab pos="${emu(70)}"/><a:tab pos="${emu(250)}" algn="r"/></a:tabLst></a:pPr>`;
    // The field's own text gives way to 7: the deck starts at 5 and this slide is number 3 in it,
    // so 5 + 3 - 1.
    const field = '<a:fld type="slidenum"><a:t>‹#›</a:t></a:fld>';
    const { text } = await show(
      {
        ...inBox(`${bodyPr()}<a:p>${stops}${run('a\tb\tright\t')}${field}</a:p>`),
        info: { slideNumbers: [1, 3] },
        files: { 'pptxml/ppt.xml': '<p:presentation firstSlideNum="5"/>' },
      },
      {},
      1,
    );
    const places = [boxOf(text('b'))[0]!, rightOf(text('right')), boxOf(text('7'))[0]!];
    for (const [i, wanted] of [170, 350, 388].entries())
      expect(Math.abs(places[i]! - wanted)).toBeLessThan(2);
  });

  test('a line that may not wrap stands out evenly, at its anchor', async () => {
    const { all } = await show(
      inBox(bodyPr('', 'wrap="none" anchor="b"') + paragraph('wide '.repeat(20), '<a:pPr algn="ctr"/>')),
    );
    const { x, width, bottom } = all('ol')[0]!.getBoundingClientRect();
    // Wider than the box means that the line did not wrap; otherwise the next check would prove
    // little. Its middle stays the box's, 100 + 400 / 2 = 300.
    expect(width).toBeGreaterThan(400);
    expect([x + width / 2, bottom].map(Math.round)).toEqual([300, 200]);
  });

  test('a warp stretches its text over the shape', async () => {
    const { text } = await show(inBox(bodyPr('<a:prstTxWarp prst="textPlain"/>') + paragraph('Hello')));
    // A precision of -1 allows 5 pixels either way.
    expect([boxOf(text('H'))[0], rightOf(text('o'))]).toEqual([
      expect.closeTo(100, -1),
      expect.closeTo(500, -1),
    ]);
    expect(boxOf(text('H'))[3]).toBe(200);
  });

  test('neither a text nor the name of a font is anything but that', async () => {
    // The name holds a backslash, a quote and a further CSS declaration. It must come out as one
    // quoted family and set no background.
    const font = 'x\\&quot;, serif; background: url(//elsewhere.test)';
    const { text, all } = await show(inBox(`<a:p>${run('&lt;img src=x&gt;', sized(18, font))}</a:p>`));
    const { fontFamily, backgroundImage } = getComputedStyle(text('<img src=x>'));
    expect([all('img').length, backgroundImage]).toEqual([0, 'none']);
    expect(fontFamily).toMatch(/^"x.*elsewhere\.test\)", Arial/);
  });
});

describe('text that the service laid out', () => {
  const word = (text: string, prop: WrapRun['prop'] = {}) => ({
    text,
    prop: { size: 20, lineSpacing: 30, width: 40, font: 'F', ...prop },
  });
  function laidOut(body: string, paragraphs: WrapParagraph[]): PackageSource {
    // The key 2 under `shapes` must equal the shape's id in `inBox`, which ties the finished lines
    // to their shape.
    const shape = {
      prop: { specialShape: false },
      textBodyMap: { 0: { prop: { width: 400, height: 200 }, paragraphs } },
    };
    return {
      ...inBox(body),
      info: { wrap: true },
      files: { 'wrap/wrap1.json': JSON.stringify({ slide: { shapes: { 2: shape } } }) },
    };
  }

  test('keeps its lines, margins, bullets and runs', async () => {
    const spaces = { spaceBefore: 7, spaceAfter: 7 };
    const bulletChar = { autoNumber: 1, autoNumberType: 'arabicPeriod', sizeFollowText: true };
    const raised = word('up', { baseline: 0.3, fillType: { color: '#FF000080' }, underLine: true });
    const { text, all } = await show(
      laidOut(
        bodyPr() + paragraph('xml') + paragraph('xml', '<a:pPr><a:buAutoNum type="arabicPeriod"/></a:pPr>'),
        [
          { prop: { align: 'just', ...spaces }, runs: [], lines: [[word('ab, cd')], [word('last line')]] },
          { prop: { bulletChar, marginLeft: 40, indent: -40, ...spaces }, runs: [], lines: [[raised]] },
        ],
      ),
    );
    // The words are those of the JSON, not the "xml" of the slide. The justified line is cut at
    // the comma and the space, and its last word ends at the box's right edge, 500.
    expect(all('ol span').map(({ textContent }) => textContent)).toEqual([
      'ab',
      ',',
      ' ',
      'cd',
      'last line',
      'up',
    ]);
    expect(rightOf(text('cd'))).toBe(500);
    // Two lines of 30 make 60, then comes a gap of 7: the space after and the space before do not
    // add up, and none is left at the top. The margin of 40 moves the second paragraph to 140 and
    // narrows it to 360.
    expect(all('ol > div').map(boxOf)).toEqual([
      [100, 0, 400, 60],
      [140, 67, 360, 30],
    ]);
    expect(all('ol > div')[1]!.textContent).toBe('1.up');
    expect(text('up').style).toMatchObject({
      fontSize: '14px',
      verticalAlign: '30%',
      color: 'rgba(255, 0, 0, 0.5)',
      fontFamily: 'F-deck, F',
    });
  });

  test.each(['textRingInside', 'textRingOutside'])('%s sets its letters round the shape', async (preset) => {
    const letters = word('abcdefghijkl');
    const { all } = await show(
      laidOut(bodyPr(`<a:prstTxWarp prst="${preset}"/>`) + paragraph('xml'), [
        { prop: {}, runs: [letters], lines: [[letters]] },
      ]),
    );
    const middles = all('.txBody span')
      .map(boxOf)
      .map(([x, , width]) => x! + width! / 2);
    // The middles of letters need not fall right on the ring's ends, and a precision of -1.5
    // allows nearly 16 pixels.
    expect([Math.min(...middles), Math.max(...middles)]).toEqual([
      expect.closeTo(100, -1.5),
      expect.closeTo(500, -1.5),
    ]);
  });
});

describe('fonts', () => {
  // The widths in these fonts themselves, of which a machine may have all or none.
  test.each([
    ['Calibri', 0, 681],
    ['Calibri Light', 1, 696],
    ['Cambria Math', 0, 680],
    ['Consolas', 0, 836],
    ['Century Gothic', 0, 793],
    ['Palatino Linotype', 0, 741],
    ['Century Schoolbook', 0, 770],
    ['Bookman Old Style', 1, 857],
  ])('a line in %s (bold: %i) is as long as its author saw it', async (font, bold, width) => {
    const line = 'Words wrap where their author saw them';
    const properties = `<a:rPr sz="3000" b="${bold}"><a:latin typeface="${font}"/></a:rPr>`;
    const { text } = await show(inBox(bodyPr('', 'wrap="none"') + `<a:p>${run(line, properties)}</a:p>`));
    const drawn = text(line).getBoundingClientRect().width;
    // Allows 5 percent either way: for the 681 of Calibri, about 647 to 715.
    expect(Math.abs(drawn / width - 1)).toBeLessThan(0.05);
  });

  test("a missing font is asked for once, from the host's address if it has one", async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const asked = servePackage();
    // Three rounds still give two requests and two warnings, and `Unknown` is not requested at
    // all.
    for (let slide = 0; slide < 3; slide++) {
      fontStack('雅痞-简', 'Unknown');
      fontStack('Mine', '', { '*': 'https://host.test/all.woff' });
    }
    // Loading fails only after the calls have returned, so the warnings are waited for.
    await expect.poll(() => warn.mock.calls.length).toBe(2);
    expect(asked).toEqual([expect.stringMatching(/\/fonts\/yuppy\.woff$/), 'https://host.test/all.woff']);
  });

  test("a package's fonts are added once, whatever they are called", () => {
    // Counts are compared with those before, since other cases may have added fonts. Two calls add
    // one font, as the entry without `src` is skipped, and the unchanged number of style sheets
    // shows that the odd family name brought in no sheet.
    const before = [document.fonts.size, document.styleSheets.length];
    const fonts = [{ src: 'a").woff', fontFamily: 'X"} body { display: none' }, { fontFamily: 'no file' }];
    loadSubsetFonts('/package', 'u', fonts);
    loadSubsetFonts('/package', 'u', fonts);
    expect([document.fonts.size, document.styleSheets.length]).toEqual([before[0]! + 1, before[1]]);
  });
});
