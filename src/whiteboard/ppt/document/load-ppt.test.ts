/*
 * Loads decks from packages that `servePackage` answers for, and checks what was asked for, what
 * was logged and what the slides hold. Most variations are made by replacing files, resources or
 * shapes of that package, with `null` standing for a file that isn't there. The later tests go
 * down to the parsed trees, to show what slides share and which of several alternatives is drawn.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { frame, table } from '../../../../local-services/files/testing/shapes';
import { loadPPT, shapeTreeOf } from '.';
import { BASE, group, servePackage, sp, xfrm } from './testing/package';

const newLogger = () => ({
  debug: vi.fn<() => void>(),
  info: vi.fn<() => void>(),
  warn: vi.fn<() => void>(),
  error: vi.fn<() => void>(),
});

test('loads a deck and its resources over the given scheme, and asks for nothing that is missing', async () => {
  const asked = servePackage({ resources: { slide: { cat: 'pptx://cdn.test/cat.png' } } });
  const logger = newLogger();
  const deck = await loadPPT(
    `${BASE.replace('https', 'pptx')}/`,
    'deck',
    false,
    undefined,
    undefined,
    logger,
    { scheme: 'https' },
  );
  const { width, resourceLoader, slideRefIndex } = await deck.loadSlide(1);
  // The address has lost its closing slash and had its scheme replaced, so it equals `BASE` again.
  expect([deck.url, width, slideRefIndex.jump2]).toEqual([BASE, 9144000, 'slide2.xml']);
  expect(resourceLoader.loadURL('slide', 'cat')).toBe('https://cdn.test/cat.png');
  // Plain objects inherit `constructor`, so a lookup that didn't keep to own entries would give a
  // function here.
  expect(resourceLoader.loadURL('slide', 'constructor')).toBeUndefined();
  expect(asked.filter((url) => !url.startsWith('https:'))).toEqual([]);
  // A laid-out text file that was asked for in vain would have left a warning.
  expect(logger.warn).not.toHaveBeenCalled();
  // The deck has two slides, so these are the nearest indexes outside it on either side.
  for (const index of [-1, 2])
    await expect(deck.loadSlide(index)).rejects.toThrow('index should be in 0 ~ 1');
});

test('does without optional files; a missing or spoilt part fails its own slide only', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const files = { 'table/tableStyles.xml': null, 'slideRef/slideRef1.xml': null, 'theme/theme2.xml': null };
  servePackage({ files, info: { wrap: true } });
  const logger = newLogger();
  const deck = await loadPPT(BASE, 'deck', false, undefined, undefined, logger);
  expect(await deck.loadSlide(0)).toMatchObject({ tableStylesXML: undefined, WrapResource: undefined });
  // One warning is for the table styles and one for the laid-out text, which `wrap: true`
  // promises. The missing relationships add none.
  expect(logger.warn).toHaveBeenCalledTimes(2);
  await expect(deck.loadSlide(1)).rejects.toThrow('404');
  // The same deck goes on with other files: slide 1 loaded before and now fails, while slide 2
  // failed before and now loads. Neither result may be remembered by the deck.
  servePackage({ files: { 'slide/slide1.xml': '<p:sld><p:cSld>' } });
  await expect(deck.loadSlide(0)).rejects.toThrow('XML');
  await expect(deck.loadSlide(1)).resolves.toMatchObject({ index: 1 });
});

test('preloading keeps the preset shapes, fetches pictures ahead and leaves films alone', async () => {
  const asked = servePackage({ resources: { slide: { a: `${BASE}/a.png`, b: `${BASE}/b.mp4` } } });
  // The stored definitions break off in the middle, so they must not be taken as they are.
  const stored = new Map([['PresetShapeDefinitions', '<cut']]);
  vi.stubGlobal('localStorage', { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored) });
  const count = (ending: string) => asked.filter((url) => url.endsWith(ending)).length;
  // Without a progress callback the whole deck isn't preloaded. The one request for `a.png` comes
  // from slide 1 fetching ahead for slide 2, which nobody awaits, hence the polling.
  await (await loadPPT(BASE, 'deck', true)).loadSlide(0);
  await expect.poll(() => count('a.png')).toBe(1);
  const progress: string[] = [];
  await loadPPT(BASE, 'deck', true, (fraction) => progress.push(fraction));
  await expect.poll(() => progress).toEqual(['0.50', '1.00']);
  // One request for the definitions over both loads: the broken copy is replaced, and the second
  // load does without fetching.
  expect([count('Definitions.xml'), count('b.mp4')]).toEqual([1, 0]);
});

test('slides share a parsed master, and each reads it with its own colour map', async () => {
  const master = { shapes: sp(2, { properties: '<a:solidFill><a:schemeClr val="bg1"/></a:solidFill>' }) };
  // The override is on the second slide only, so any difference in colour comes from it and not
  // from the master.
  const dark =
    '<p:sld><p:cSld><p:spTree/></p:cSld><p:clrMapOvr><a:overrideClrMapping bg1="dk1"/></p:clrMapOvr></p:sld>';
  servePackage({ master, files: { 'slide/slide2.xml': dark } });
  const deck = await loadPPT(BASE, 'deck');
  const slides = [await deck.loadSlide(0), await deck.loadSlide(1)];
  const shapes = slides.map(({ masterXML }) => shapeTreeOf(masterXML)!.childElement('p:sp'));
  // Identity, not equality: both slides must stand on the same parsed element.
  expect(shapes[0]!.attr.attributes).toBe(shapes[1]!.attr.attributes);
  // `bg1` is light under the master's own map, with red at 255, and becomes `dk1` with red at 0
  // under the override.
  expect(shapes.map(({ extraAttr }) => extraAttr.getColor('fillColor').rgb().r)).toEqual([255, 0]);
});

const BOX: [number, number, number, number] = [0, 0, 9, 9];
/**
 * The uris passed in below are absent from `FRAME_KINDS`, so such a frame can't be drawn.
 */
const kindOfDrawing = (id: number, uri: string) =>
  frame(id, BOX, 'chart', '').replace(/uri="[^"]*"/, `uri="http://schemas.microsoft.com/office/${uri}"`);
const either = (choices: string[], fallback: string) =>
  `<mc:AlternateContent>${choices.map((one) => `<mc:Choice>${one}</mc:Choice>`).join('')}<mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;

// In a choice only known frames count as drawable, so a plain shape there loses to the fallback.
// In the nested case the outer choice yields just the slide zoom, which is unknown; the outer
// fallback holds another alternative, whose shape 9 gives way to its own fallback 5, hence `2/5`.
// With an empty fallback the first choice is taken after all.
test.each<[string, shapes: string, drawn: string[]]>([
  ['groups and frames', group(2, xfrm(BOX), sp(3, {})) + frame(4, BOX, 'chart', ''), ['2', '2/3', '4']],
  ['the fallback of a shape that is new', either([sp(8, {})], sp(5, {})), ['5']],
  ["a table's fallback", either([table(9, BOX, [['']])], table(6, BOX, [['']])), ['6']],
  ['the picture of a 3D model', either([kindOfDrawing(8, 'drawing/2017/model3d')], sp(5, {})), ['5']],
  [
    'the same inside a group and another alternative',
    group(
      2,
      xfrm(BOX),
      either([either([kindOfDrawing(8, 'powerpoint/2016/slidezoom')], '')], either([sp(9, {})], sp(5, {}))),
    ),
    ['2', '2/5'],
  ],
  [
    'the first of several choices that is known',
    either([kindOfDrawing(8, 'new'), frame(4, BOX, 'chart', '')], sp(5, {})),
    ['4'],
  ],
  ['a choice without a fallback', either([sp(8, {})], ''), ['8']],
])('a slide draws %s', async (_name, shapes, drawn) => {
  servePackage({ slide: { shapes } });
  const deck = await loadPPT(BASE, 'deck');
  const index = deck.getShapeIndexMap(shapeTreeOf((await deck.loadSlide(0)).slideXML)!);
  // A member of group 2 is written with its parent, so shape 3 inside it reads `2/3`.
  const places = [...index].map(([id, params]) => (params.parentGroupShapeId === '2' ? `2/${id}` : `${id}`));
  expect(places).toEqual(drawn);
});
