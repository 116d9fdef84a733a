import { EmuToPx, type ParagraphStyle } from '../style';

/** Pixels. A tab moves on by at least this much. */
const LEAST_STEP = 1;
/** Each makes the browser lay out its paragraph anew. No real one has half as many, and the rest are even steps. */
const MOST_PLACED = 100;

/** Pixels from the body's edge. */
function stopAfter(x: number, { tabs, marL, defTabSz }: ParagraphStyle) {
  const from = (x + LEAST_STEP) * EmuToPx;
  // The text of a hanging first line finds a stop at the margin.
  const stops = [...tabs, { pos: marL, algn: 'l' }].sort((one, other) => one.pos - other.pos);
  const { pos, algn } = stops.find((stop) => stop.pos >= from) ?? {
    pos: Math.ceil(from / defTabSz) * defTabSz,
  };
  return { at: pos / EmuToPx, share: algn === 'ctr' ? 0.5 : algn === 'r' || algn === 'dec' ? 1 : 0 };
}

/**
 * CSS knows only even tab stops, counted from the margin. So each tab is an empty box that is widened here, once the
 * text before it has its place. The last box only marks the end of the text.
 */
export function placeTabs(paragraph: HTMLElement, style: ParagraphStyle): void {
  const boxes = [...paragraph.querySelectorAll<HTMLElement>('[data-tab]')];
  const { textAlign } = paragraph.style;
  paragraph.style.textAlign = 'left';
  for (const box of boxes) box.style.width = '0';
  for (const box of boxes.slice(MOST_PLACED, -1)) box.style.width = `${style.defTabSz / EmuToPx}px`;
  for (const [i, box] of boxes.slice(0, -1).slice(0, MOST_PLACED).entries()) {
    const x = box.offsetLeft + style.marL / EmuToPx;
    const { at, share } = stopAfter(x, style);
    const following = Math.max(boxes[i + 1]!.offsetLeft - box.offsetLeft, 0);
    box.style.width = `${Math.max(Math.floor(at - x - share * following), 0)}px`;
  }
  paragraph.style.textAlign = textAlign;
}
