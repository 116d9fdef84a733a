/*
 * Fills a deck's table style list with the styles that its tables name but the list lacks.
 * `completeTableStyles` is the way in: for each missing id, `builtIn` asks `styleOf` for a `Style`
 * and has `region` write every part of it as DrawingML. `styleOf` finds the family and the colour
 * by the first eight digits of the id, and the family's function turns the theme colour's name
 * into looks. Colours stay references to the theme, so the same style follows each deck's own
 * palette.
 */
import { fragment, Tag } from '../xml';

// Slide programs know some seventy table styles by heart, so a deck may name one without storing it.

/** A theme colour, and what is done to it. */
const colour = (name: string, change = '') => `<a:schemeClr val="${name}">${change}</a:schemeClr>`;
/**
 * The percentage is written in thousandths of a percent: `alpha(c, 40)` gives 40000.
 */
const changed = (how: string) => (name: string, percent: number) =>
  colour(name, `<a:${how} val="${percent * 1000}"/>`);
const [tint, shade, alpha] = [changed('tint'), changed('shade'), changed('alpha')];
const [DARK, LIGHT] = [colour('dk1'), colour('lt1')];

const EDGES = ['left', 'right', 'top', 'bottom'];
const GRID = [...EDGES, 'insideH', 'insideV'];

/**
 * Widths are in EMU, 12700 to a point, so 0.75 points become 9525.
 */
const lines = (sides: string[], paint: string, points = 1, kind = 'sng') =>
  sides
    .map(
      (side) =>
        `<a:${side}><a:ln w="${points * 12700}" cmpd="${kind}"><a:solidFill>${paint}</a:solidFill></a:ln></a:${side}>`,
    )
    .join('');

/**
 * `text` and `fill` hold a colour element, `borders` a run of elements from `lines`. What is left
 * out isn't written for that region, so there the look of the whole table holds.
 */
interface Look {
  text?: string;
  fill?: string;
  borders?: string;
}

/** `band` is every other row or column, `side` the first and last column. Ends and sides are bold. */
type Style = Partial<Record<'whole' | 'band' | 'side' | 'lastRow' | 'firstRow', Look>> & { ground?: string };

const doubleTop = (paint: string) => lines(['top'], paint, 4, 'dbl');
const filled = (paint: string): Look => ({ text: LIGHT, fill: paint });

/**
 * The body has no fill of its own, so the ground, the theme's second fill style in this colour,
 * shows through; a band lays the colour over it at 40% opacity.
 */
const themed1 = (c: string): Style => ({
  ground: `<a:fillRef idx="2">${colour(c)}</a:fillRef>`,
  whole: { borders: lines(GRID, colour(c), 0.75) },
  band: { fill: alpha(c, 40) },
  lastRow: { borders: lines(['top', 'bottom'], colour(c), 2) },
  firstRow: { ...filled(colour(c)), borders: lines(['bottom'], LIGHT, 2) },
});

const themed2 = (c: string): Style => ({
  ground: `<a:fillRef idx="3">${colour(c)}</a:fillRef>`,
  whole: { text: LIGHT, borders: lines(EDGES, tint(c, 50), 0.75) },
  band: { fill: alpha('lt1', 20) },
  lastRow: { borders: lines(['top'], LIGHT, 2) },
  firstRow: { borders: lines(['bottom'], LIGHT, 3) },
});

const light1 = (c: string): Style => ({
  whole: { borders: lines(['top', 'bottom'], colour(c)) },
  band: { fill: alpha(c, 20) },
  lastRow: { borders: lines(['top'], colour(c)) },
  firstRow: { borders: lines(['bottom'], colour(c)) },
});

/**
 * Without `band`, `region` writes nothing for the bands and all body rows look alike.
 */
const light2 = (c: string): Style => ({
  whole: { borders: lines([...EDGES, 'insideH'], colour(c), 0.75) },
  lastRow: { borders: doubleTop(colour(c)) },
  firstRow: filled(colour(c)),
});

const light3 = (c: string): Style => ({
  whole: { borders: lines(GRID, colour(c)) },
  band: { fill: alpha(c, 20) },
  lastRow: { borders: doubleTop(colour(c)) },
  firstRow: { borders: lines(['bottom'], colour(c), 2) },
});

const medium1 = (c: string): Style => ({
  whole: { fill: LIGHT, borders: lines([...EDGES, 'insideH'], colour(c)) },
  band: { fill: tint(c, 20) },
  lastRow: { fill: LIGHT, borders: doubleTop(colour(c)) },
  firstRow: filled(colour(c)),
});

const medium2 = (c: string): Style => ({
  whole: { fill: tint(c, 20), borders: lines(GRID, LIGHT) },
  band: { fill: tint(c, 40) },
  side: filled(colour(c)),
  lastRow: { ...filled(colour(c)), borders: lines(['top'], LIGHT, 3) },
  firstRow: { ...filled(colour(c)), borders: lines(['bottom'], LIGHT, 3) },
});

/**
 * The bands are a tint of `dk1` whatever the accent; only the first row and the sides take the
 * style's colour.
 */
const medium3 = (c: string): Style => ({
  whole: { fill: LIGHT, borders: lines(['top', 'bottom'], DARK, 2) },
  band: { fill: tint('dk1', 20) },
  side: filled(colour(c)),
  lastRow: { fill: LIGHT, borders: doubleTop(DARK) },
  firstRow: { ...filled(colour(c)), borders: lines(['bottom'], DARK, 2) },
});

const medium4 = (c: string): Style => ({
  whole: { fill: tint(c, 20), borders: lines(GRID, colour(c)) },
  band: { fill: tint(c, 40) },
  lastRow: { fill: tint(c, 20), borders: lines(['top'], colour(c), 2) },
  firstRow: { fill: tint(c, 20) },
});

/**
 * The first row is `dk1` in every variant. A body of plain `dk1` would not stand out from it, so
 * that variant takes tints for its body, where the accents take their full colour and shades.
 */
function dark1(c: string): Style {
  const [plain, band, side] =
    c === 'dk1' ? [tint(c, 20), tint(c, 40), tint(c, 60)] : [colour(c), shade(c, 60), shade(c, 60)];
  return {
    whole: filled(plain),
    band: { fill: band },
    side: { fill: side },
    lastRow: { fill: c === 'dk1' ? side : shade(c, 40), borders: lines(['top'], LIGHT, 2) },
    firstRow: { fill: DARK, borders: lines(['bottom'], LIGHT, 2) },
  };
}

/**
 * The first row takes the next accent: `accent1` is headed by `accent2`. `FAMILIES` has ids here
 * only for accents 1, 3 and 5, so the number never passes 6; `dk1` doesn't match and stays.
 */
const dark2 = (c: string): Style => ({
  whole: { fill: tint(c, 20) },
  band: { fill: tint(c, 40) },
  lastRow: { fill: tint(c, 20), borders: doubleTop(DARK) },
  firstRow: filled(colour(c.replace(/(?<=accent)\d/, (number) => String(Number(number) + 1)))),
});

const NO_GRID = '2D5ABB26';
const PLAIN_GRID = '5940675A';

/** How the ids begin: first the style in the text's colour, then one for each accent; "-" for none. */
const FAMILIES: [(colour: string) => Style, string][] = [
  [themed1, '- 3C2FFA5D 284E427A 69C7853C 775DCB02 35758FB7 08FB837D'],
  [themed2, '- D113A9D2 18603FDC 306799F8 E269D01E 327F97BB 638B1855'],
  [light1, '9D7B26C5 3B4B98B0 0E3FDE45 C083E6E3 D27102A9 5FD0F851 68D230F3'],
  [light2, '7E9639D4 69012ECD 72833802 F2DE63D5 17292A2E 5A111915 912C8C85'],
  [light3, '616DA210 BC89EF96 5DA37D80 8799B23B ED083AE6 BDBED569 E8B1032C'],
  [medium1, '793D81CF B301B821 9DCAF9ED 1FECB4D8 1E171933 FABFCF23 10A1B5D5'],
  [medium2, '073A0DAA 5C22544A 21E4AEA4 F5AB1C69 00A15C55 7DF18680 93296810'],
  [medium3, '8EC20E35 6E25E649 85BE263C EB344D84 EB9631B5 74C1A8A3 2A488322'],
  [medium4, 'D7AC3CCA 69CF1AB2 8A107856 0505E3EF C4B1156A 22838BEF 16D9F66E'],
  [dark1, 'E8034E78 125E5076 37CE84F3 D03447BB E929F9F4 8FD4443E AF606853'],
  [dark2, '5202B0CA 0660B408 - 91EBBBCC - 46F890A9'],
];

/**
 * This is `medium2` in `accent1`, the style that `styleOf` also falls back to. Change both
 * together.
 */
const DEFAULT_ID = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}';

/**
 * Skips the opening brace and compares in upper case. "{5C22544A-…" gives "5C22544A", which stands
 * at index 1 of the `medium2` row and so means `accent1`; index 0 means `dk1`. The order of the
 * ids in a row therefore matters, and each "-" has to keep its place.
 */
function styleOf(id: string): Style {
  const start = id.slice(1, 9).toUpperCase();
  if (start === NO_GRID) return {};
  if (start === PLAIN_GRID) return { whole: { borders: lines(GRID, colour('tx1')) } };
  for (const [family, ids] of FAMILIES) {
    const accent = ids.split(' ').indexOf(start);
    // The empty `side` comes first so that a family can replace it. Without it `region` would
    // leave the first and last columns out, and they would lose their bold type.
    if (accent >= 0) return { side: {}, ...family(accent ? `accent${accent}` : 'dk1') };
  }
  return medium2('accent1');
}

/**
 * An undefined look gives nothing at all, while an empty one still gives a region, which can carry
 * the bold type. Borders come before the fill because the schema fixes that order.
 */
function region(name: string, look: Look | undefined, bold = false): string {
  if (!look) return '';
  const font = look.text ? `<a:fontRef idx="minor"/>${look.text}` : '';
  const fill = look.fill ? `<a:fill><a:solidFill>${look.fill}</a:solidFill></a:fill>` : '';
  return `<a:${name}><a:tcTxStyle${bold ? ' b="on"' : ''}>${font}</a:tcTxStyle>
    <a:tcStyle><a:tcBdr>${look.borders ?? ''}</a:tcBdr>${fill}</a:tcStyle></a:${name}>`;
}

function builtIn(id: string): Tag {
  // Text on a filled body is `dk1`, which stays the same on every slide. Without a fill it is
  // `tx1`, which goes through the slide's colour map and so suits the background. A family's own
  // `text` overrides both, as it is spread in last.
  const { ground, whole, band, side, lastRow, firstRow } = styleOf(id);
  const style = fragment(`<a:tblStyle>${ground ? `<a:tblBg>${ground}</a:tblBg>` : ''}
    ${region('wholeTbl', { text: whole?.fill ? DARK : colour('tx1'), ...whole })}
    ${region('band1H', band)}${region('band1V', band)}${region('lastCol', side, true)}${region('firstCol', side, true)}
    ${region('lastRow', lastRow, true)}${region('firstRow', firstRow, true)}</a:tblStyle>`);
  // The id is kept exactly as the table writes it, since the table finds its style by it.
  style.attributes = { styleId: id, styleName: '' };
  return style;
}

/** The deck's list with every style that its tables name. One that nobody knows is the default style. */
export function completeTableStyles(stored: Tag | undefined, named: Iterable<string>): Tag {
  // A stored list is extended in place and returned. `there` is filled once, before the loop, so
  // `named` has to give each id only once.
  const list = stored?.name === 'a:tblStyleLst' ? stored : new Tag('a:tblStyleLst', { def: DEFAULT_ID });
  const there = new Set(list.children.map((style) => style.attributes.styleId));
  for (const id of named) if (!there.has(id)) list.children.push(builtIn(id));
  return list;
}
