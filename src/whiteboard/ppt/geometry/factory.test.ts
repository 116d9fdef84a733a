/*
 * Checks the geometry code from single formulas up to whole outlines, using the published preset
 * definitions as data. Contexts are made in EMU, while the expected path coordinates are in
 * pixels.
 */
import presets from 'modern-openxml/presetShapeDefinitions';
import { expect, test } from 'vitest';
import { EmuToPx } from '../style';
import { XMLNodeRuntime } from '../xml';
import { FormulaEval, SildraContext, SildraFactory } from '.';

const node = (xml: string) => new XMLNodeRuntime('slide').parse(xml).element!;
const definitions = node(presets);
const sized = (width: number, height: number) => new SildraContext(width * EmuToPx, height * EmuToPx);

// Worked on a plain 200 by 100 context: `+/ wd10 ssd2 2` is (20 + 50) / 2 = 35. In `3cd4 0 cd4
// spare`, 16,200,000 less 5,400,000 leaves 10,800,000 and the fourth word is dropped.
test.each([
  ['*/ w 1  2', 100],
  ['*/ w 1 0', 0],
  ['+- 3cd4 0 cd4 spare', 10_800_000],
  ['+/ wd10 ssd2 2', 35],
  ['?: 0 1 2', 2],
  ['at2 0 h', 5_400_000],
  ['cat2 10 3 4', 6],
  ['sat2 10 3 4', 8],
  ['mod 2 3 6', 7],
  ['pin 0 w h', 100],
  ['sin h 1800000', 50],
])('%s is %d', (formula, value) => {
  expect(new FormulaEval(formula).eval(new SildraContext(200, 100))).toBeCloseTo(value);
});

test('a formula that means nothing fails', () => {
  // Every object inherits `constructor`, so this fails only while the registry is asked for its
  // own keys.
  expect(() => new FormulaEval('constructor 1').eval(sized(1, 1))).toThrow(
    'Formula constructor not supported',
  );
  expect(() => new FormulaEval('val nobody').eval(sized(1, 1))).toThrow('nobody');
});

test.each([
  [200, 100],
  [30, 300],
  [100, 0],
])('every preset can be drawn at %d by %d', (width, height) => {
  const faulty = definitions.elements.filter((definition) => {
    const paths = SildraFactory.renderSildraPath(definition, sized(width, height));
    // The pattern also refuses `NaN`, `Infinity` and exponents, which a division by a height of 0
    // could bring in.
    return !paths.length || paths.some(({ d }) => !/^M[-\d. MLQCAZ]+$/.test(d));
  });
  // An empty catalogue would otherwise pass with no faulty names.
  expect(definitions.elements.length).toBeGreaterThan(180);
  expect(faulty.map(({ name }) => name)).toEqual([]);
});

test("the shape's adjust values hold over the definition's, and an arc ends at the angle that is seen", () => {
  const context = sized(200, 100);
  context.setVariable('adj1', 0);
  context.setVariable('adj2', 45 * 60000);
  const [area, line] = SildraFactory.renderSildraPath(definitions.childElement('arc'), context);
  const [x, y] = line!.d.split(' ').slice(-2).map(Number);
  // Seen at 45°, the end has equal distances x and y from the centre: x²/100² + x²/50² = 1 gives
  // 44.72. Using 45° as the ellipse's parameter would give 70.71 and 35.36.
  expect([x! - 100, y! - 50]).toEqual([expect.closeTo(44.72), expect.closeTo(44.72)]);
  expect([area!.stroke, line!.fill]).toEqual([false, 'none']);
});

test('a custom path is stretched from its own size, and without a text rectangle the text has the whole shape', () => {
  const context = sized(200, 100);
  const custom =
    node(`<a:custGeom><a:gdLst><a:gd name="end" fmla="val 10"/></a:gdLst><a:pathLst><a:path w="10" h="10">
    <a:moveTo><a:pt x="0" y="5"/></a:moveTo><a:lnTo><a:pt x="end" y="end"/></a:lnTo><a:close/></a:path></a:pathLst></a:custGeom>`);
  // The 10 by 10 path is stretched by 20 and 10, so (0, 5) lands on (0, 50) and (10, 10) on (200,
  // 100).
  expect(SildraFactory.renderSildraPath(custom, context, 'a:')[0]!.d).toBe('M0 50L200 100Z');
  expect(context.accessValue('rectRight')).toBe(200 * EmuToPx);
});
