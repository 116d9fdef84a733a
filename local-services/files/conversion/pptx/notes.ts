import type { NoteParagraph, NoteRun } from '../../../../src/wire/conversion';
import type { Tag } from '../xml';
import { EMU_PER_PIXEL } from './deck';

/** Sizes and spacing of letters are hundredths of a point. */
const HUNDREDTHS_PER_PIXEL = 75;
/** The viewer shows all notes in one size, and a baseline is a share of it. */
const NOTE_PIXELS = 12;

const inPixels = (value: number | undefined, perPixel: number) => (value ? value / perPixel : undefined);
const unless = (none: string, value: string | undefined) => (value === none ? undefined : value);

function runOf(tag: Tag): NoteRun[] {
  if (tag.name === 'a:br') return [{ runType: 'br', text: '' }];
  const text = tag.child('a:t')?.text;
  if (!text) return [];
  const style = tag.child('a:rPr');
  return [
    {
      runType: 'text',
      text,
      bold: style?.flag('b'),
      italic: style?.flag('i'),
      underLine: unless('none', style?.attributes.u),
      strikeThrough: unless('noStrike', style?.attributes.strike),
      wordSpace: inPixels(style?.number('spc'), HUNDREDTHS_PER_PIXEL),
      baseline: inPixels(style?.number('baseline'), 100_000 / NOTE_PIXELS),
    },
  ];
}

/** `counts` holds the last number of each level of the list that is going on. */
function bulletOf(style: Tag | undefined, counts: number[]): string | undefined {
  const level = Math.min(8, Math.max(0, Math.trunc(style?.number('lvl') ?? 0)));
  const numbered = style?.child('a:buAutoNum');
  const last = counts[level];
  counts.length = level;
  if (numbered) return String((counts[level] = last ? last + 1 : (numbered.number('startAt') ?? 1)));
  const character = style?.child('a:buChar')?.attributes.char;
  // In a font of symbols it is some letter, and notes are shown without their fonts.
  return character && /dings|symbol/i.test(style?.child('a:buFont')?.attributes.typeface ?? '')
    ? '•'
    : character;
}

/** What the teacher wrote below a slide; empty when she wrote nothing. */
export function notesOf(page: Tag | undefined): NoteParagraph[] {
  const body = page?.findAll('p:sp').find((shape) => shape.find('p:ph')?.attributes.type === 'body');
  const counts: number[] = [];
  const paragraphs = (body?.findAll('a:p') ?? []).map((paragraph): NoteParagraph => {
    const style = paragraph.child('a:pPr');
    const runs = paragraph.children.flatMap(runOf);
    return {
      align: style?.attributes.algn ?? 'l',
      marginLeft: inPixels(style?.number('marL'), EMU_PER_PIXEL),
      marginRight: inPixels(style?.number('marR'), EMU_PER_PIXEL),
      indent: inPixels(style?.number('indent'), EMU_PER_PIXEL),
      buchar: runs.length ? bulletOf(style, counts) : undefined,
      runs,
    };
  });
  return paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim())) ? paragraphs : [];
}
