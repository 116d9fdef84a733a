import type { Tag } from '../xml';

/** Each becomes a box of its own in the page: a millisecond of its time, at worst. */
const isBox = (name: string) => /^(p:(sp|cxnSp|pic|graphicFrame|grpSp)|a:(p|r|br|fld|tc))$/.test(name);

/** What else takes time, in boxes: the points of a drawing and the steps of an animation, ... */
const ELEMENT = 1 / 50;
/** ... and the signs of a text. A tab is placed by itself, and so is each letter of WordArt. */
const LETTER = 1 / 100;
const TAB = 3;
const WARPED_LETTER = 5;

const isWarped = (tag: Tag) =>
  (tag.child('a:bodyPr', 'a:prstTxWarp')?.attributes.prst ?? 'textNoShape') !== 'textNoShape';

/** How much a page has to do before it shows a sheet, in boxes. */
export function effortOf(sheet: Tag): number {
  let effort = 0;
  for (const tag of sheet.all()) {
    effort += isBox(tag.name) ? 1 : ELEMENT;
    effort += tag.text.length * LETTER + (tag.text.split('\t').length - 1) * TAB;
    if (isWarped(tag)) for (const { text } of tag.findAll('a:t')) effort += text.length * WARPED_LETTER;
  }
  return effort;
}
