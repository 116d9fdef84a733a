/*
 * Resolves the style of a text body, a paragraph and a run, for shapes and table cells alike.
 * `sourcesOf` lines up the XML nodes that may define a paragraph, in order of strength, and keeps
 * those before and after the shape's or table's style apart, so that this style can step in
 * between. `paragraphStyleOf` reads its values from that line, and `runStyleOf` puts the run's own
 * properties in front of it. `bodyStyleOf` works apart from these, on the properties of the body
 * or the cell.
 */
import { oncePerNode, TagOrExpr, type XMLNode } from '../xml';
import { Cascade } from './cascade';
import { BLACK, clamp, Color } from './color';
import { FILL, type Fill } from './fill';
import { readOutline } from './outline';
import { lineageOf, placeholderOf } from './placeholders';
import { COLOR, getColor, getSchemeClr } from './read-color';
import { partsOf } from './slide-parts';
import { cellStyleOf, fontReferenceDefaults } from './table-style';
import { readFill, themeTypeface } from './theme';
import {
  DefatultHeightLine,
  DefaultLeftPadding,
  DefaultTopPadding,
  FontToPt,
  parseSTPercentage,
  STPercentage100,
} from './units';

/**
 * Text takes each property from the first of these that gives it:
 *
 *   run → paragraph → its body's list style → the style of its shape or table
 *       → the placeholders of layout and master → the master's text styles → the presentation's
 */

const AUTOFIT = new TagOrExpr('a:noAutofit', 'a:normAutofit', 'a:spAutoFit');
const BULLET = new TagOrExpr('a:buNone', 'a:buChar', 'a:buAutoNum', 'a:buBlip');
const BULLET_COLOR = new TagOrExpr('a:buClrTx', 'a:buClr');
const BULLET_SIZE = new TagOrExpr('a:buSzTx', 'a:buSzPct', 'a:buSzPts');
const BULLET_FONT = new TagOrExpr('a:buFontTx', 'a:buFont');

const USUAL_SIZE = 1800;
/** EMU. */
const USUAL_TAB = 914400;
/**
 * Levels 0 to 8 stand for `a:lvl1pPr` to `a:lvl9pPr`.
 */
const DEEPEST_LEVEL = 8;

const isCell = (owner: XMLNode) => owner.name === 'a:tc';

/** Of a `p:txBody` or `a:txBody`. A cell keeps these in its own properties. */
export const bodyStyleOf = oncePerNode((body) => {
  const owner = body.parent!;
  const inCell = isCell(owner);
  // A cell reads only its own `a:tcPr`, where the insets are called `marL` and so on; a shape's
  // `a:bodyPr` also inherits along its lineage.
  const properties = inCell
    ? new Cascade([owner]).down('a:tcPr')
    : lineageOf(owner).down('p:txBody', 'a:bodyPr');
  const { attr } = properties;
  // The first autofit element found decides alone: an `a:noAutofit` hides an inherited
  // `a:normAutofit`, and without a `fontScale` the scale is 1. A `fontScale` of 62500 becomes
  // 0.625.
  const fit = properties.child(AUTOFIT)?.attr;
  return {
    anchor: attr.getString('anchor', 't'),
    anchorCtr: attr.getBoolean('anchorCtr', false),
    wrap: attr.getString('wrap', 'square'),
    vert: attr.getString('vert', 'horz'),
    rot: attr.getNumber('rot', 0),
    upright: attr.getBoolean('upright', false),
    spcFirstLastPara: attr.getBoolean('spcFirstLastPara', false),
    numCol: attr.getNumber('numCol', 1),
    spcCol: attr.getNumber('spcCol', 0),
    lIns: attr.getNumber(inCell ? 'marL' : 'lIns', DefaultLeftPadding),
    rIns: attr.getNumber(inCell ? 'marR' : 'rIns', DefaultLeftPadding),
    tIns: attr.getNumber(inCell ? 'marT' : 'tIns', DefaultTopPadding),
    bIns: attr.getNumber(inCell ? 'marB' : 'bIns', DefaultTopPadding),
    fontScale: parseSTPercentage(fit?.getNumberOptional('fontScale') ?? STPercentage100),
    lnSpcReduction: parseSTPercentage(fit?.getNumberOptional('lnSpcReduction') ?? 0),
  };
});

export type BodyStyle = ReturnType<typeof bodyStyleOf>;

function inheritedLists(owner: XMLNode): Cascade {
  const { main, masterIndex } = partsOf(owner);
  const usual = main.element?.childElementOptional('p:defaultTextStyle');
  if (isCell(owner)) return new Cascade([masterIndex.textStyle(), usual]);
  const placeholder = placeholderOf(owner);
  // Outside a placeholder the master's text style only replaces missing presentation defaults; it
  // is not a source beside them.
  if (!placeholder) return new Cascade([usual ?? masterIndex.textStyle()]);
  // The first node is the shape itself, whose list style `sourcesOf` reads from the body.
  const above = new Cascade(lineageOf(owner).nodes.slice(1)).down('p:txBody', 'a:lstStyle');
  return new Cascade([...above.nodes, masterIndex.textStyle(placeholder.type), usual]);
}

/** What stands before the style of shape or table (`near`), that style, and what stands after it (`far`). */
const sourcesOf = oncePerNode((paragraph) => {
  const body = paragraph.parent!;
  const owner = body.parent!;
  const own = paragraph.childElementOptional('a:pPr');
  // A `lvl` of 12 is held at 8 and so reads `a:lvl9pPr`; a paragraph without one reads
  // `a:lvl1pPr`.
  const level = clamp(own?.attr.getNumber('lvl', 0) ?? 0, 0, DEEPEST_LEVEL);
  const name = `a:lvl${level + 1}pPr`;
  const lists = inheritedLists(owner);
  const listed = body.childElementOptional('a:lstStyle', name);
  // The level's entries from all lists come before their `a:defPPr`, so the master's entry for
  // this level beats a placeholder's general one.
  const far = new Cascade([...lists.down(name).nodes, ...lists.down('a:defPPr').nodes]);
  return {
    level,
    paragraph: new Cascade([own, listed, ...far.nodes]),
    near: listed?.childElementOptional('a:defRPr'),
    styled: isCell(owner)
      ? cellStyleOf(owner).text
      : fontReferenceDefaults(lineageOf(owner).child('p:style', 'a:fontRef')),
    far: far.down('a:defRPr'),
  };
});

/** Either a number of lines or of points. */
export type Spacing = { lines: number; points?: undefined } | { points: number; lines?: undefined };

function spacingOf(element: XMLNode | undefined, usualLines: number): Spacing {
  // Points win if both are given. A `val` of 1500 is 15 points here, while 150000 in `a:spcPct` is
  // 1.5 lines.
  const points = element?.childElementOptional('a:spcPts')?.attr.getNumberOptional('val');
  if (points !== undefined) return { points: points / FontToPt };
  const share = element?.childElementOptional('a:spcPct')?.attr.getNumberOptional('val');
  return { lines: share === undefined ? usualLines : parseSTPercentage(share) };
}

/** Of an `a:p`. Lengths are EMU. */
export const paragraphStyleOf = oncePerNode((node) => {
  const { paragraph, level } = sourcesOf(node);
  const { attr } = paragraph;
  const parts = partsOf(node);
  const font = paragraph.child(BULLET_FONT)?.attr.getStringOptional('typeface');
  // `defTabSz` falls back with `||`, so that a written 0 also gives the usual width and tabs never
  // step by zero.
  return {
    level,
    placeHolderType: placeholderOf(node.parent!.parent!) !== undefined,
    algn: attr.getString('algn', 'l'),
    rtl: attr.getBoolean('rtl', false),
    marL: attr.getNumber('marL', 0),
    marR: attr.getNumber('marR', 0),
    indent: attr.getNumber('indent', 0),
    defTabSz: attr.getNumber('defTabSz', 0) || USUAL_TAB,
    tabs: (paragraph.child('a:tabLst')?.elements ?? []).map((tab) => ({
      pos: tab.attr.getNumber('pos', 0),
      algn: tab.attr.getString('algn', 'l'),
    })),
    lnSpc: spacingOf(paragraph.child('a:lnSpc'), DefatultHeightLine),
    spcBef: spacingOf(paragraph.child('a:spcBef'), 0),
    spcAft: spacingOf(paragraph.child('a:spcAft'), 0),
    bullet: paragraph.child(BULLET),
    bulletColor: getColor(paragraph.child(BULLET_COLOR)?.childElementOptional(COLOR), parts),
    bulletSize: paragraph.child(BULLET_SIZE),
    bulletFont: font && themeTypeface(font, parts),
  };
});

export type ParagraphStyle = ReturnType<typeof paragraphStyleOf>;

const keepsItsColor = (link: XMLNode) =>
  link.childElementOptional('a:extLst', 'a:ext', 'ahyp:hlinkClr')?.attr.getStringOptional('val') === 'tx';

/** The style of a paragraph's text that has these properties of its own: an `a:rPr`, an `a:endParaRPr` or none. */
export function runStyleOf(paragraph: XMLNode, own?: XMLNode) {
  const { styled, far, near: listed } = sourcesOf(paragraph);
  const parts = partsOf(paragraph);
  // Only these two outrank the style of the shape or table; `all` leaves that style out and serves
  // the properties it says nothing about.
  const near = new Cascade([own, listed]);
  const all = new Cascade([...near.nodes, ...far.nodes]);
  const { attr } = all;
  const fillIn = (sources: Cascade): Fill | undefined => {
    const fill = sources.child(FILL);
    return fill && readFill(fill);
  };
  const scheme = (name: string) => Color.fromHex(getSchemeClr(name, parts));
  // The first Chinese, Japanese or Korean tag counts: `lang` "en-US" with `altLang` "ja-JP" gives
  // "ja-JP". It chooses the theme's font by script when "+mn-ea" has no typeface of its own.
  const languages = [attr.getString('lang', ''), attr.getString('altLang', '')];
  const language = languages.find((tag) => /^(zh|ja|ko)/.test(tag));
  const face = (name: string, fromStyle: string | undefined, usual: string) => {
    const named = (sources: Cascade) => sources.child(name)?.attr.getStringOptional('typeface');
    // With `||` an empty typeface is passed over like a missing one. A run's "Arial" beats the
    // style's "+mj-lt", which beats the master's font, and the winner is then resolved against the
    // theme.
    return themeTypeface(named(near) || fromStyle || named(far) || usual, parts, language);
  };
  // A run with `b` set to 0 stays plain in a bold table style. Where the style is silent, the
  // whole cascade answers, else false.
  const flag = (name: string, fromStyle?: boolean) =>
    near.attr.getBoolean(name, fromStyle ?? attr.getBoolean(name, false));
  const link = own?.childElementOptional('a:hlinkClick');
  // A link takes the theme's `hlink` colour even over the run's own fill, unless `keepsItsColor`
  // holds, and it is underlined whatever `u` says.
  return {
    /** Hundredths of a point, like `spc` and `kern`. */
    sz: attr.getNumber('sz', USUAL_SIZE),
    spc: attr.getNumber('spc', 0),
    kern: attr.getNumberOptional('kern'),
    color:
      (link && !keepsItsColor(link) && scheme('hlink')) ||
      (fillIn(near) ?? styled.color ?? fillIn(far) ?? scheme('tx1') ?? BLACK),
    highlight: getColor(all.child('a:highlight', COLOR), parts),
    outline: readOutline(all.down('a:ln').nodes),
    fontType: face('a:latin', styled.latin, '+mn-lt'),
    eastAsianFont: face('a:ea', styled.eastAsian, '+mn-ea'),
    symbolFont: face('a:sym', undefined, ''),
    language,
    bold: flag('b', styled.bold),
    italic: flag('i', styled.italic),
    underline: link ? 'sng' : attr.getString('u', 'none'),
    strike: attr.getString('strike', 'noStrike'),
    cap: attr.getString('cap', 'none'),
    baseline: parseSTPercentage(attr.getNumber('baseline', 0)),
  };
}

export type RunStyle = ReturnType<typeof runStyleOf>;
