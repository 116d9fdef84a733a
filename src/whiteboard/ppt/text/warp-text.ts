import type { CSSProperties } from 'react';
import type { WrapTextBody } from '../document';
import { bodyStyleOf, paragraphStyleOf, partsOf, ptToPx, pxToPt, runStyleOf } from '../style';
import type { XMLNode } from '../xml';
import { textOf } from './fields';
import { textWidth } from './font-stack';
import { LINE, runCss, sizeOf } from './run-style';
import { wrapRunCss } from './wrapped';

/** What a warp needs to know of a run. `width` is in pixels, the others in points. */
interface WarpRun {
  text: string;
  style: CSSProperties;
  width: number;
  size: number;
  lineSpacing: number;
}

/** Text to be stretched over a box of this many points. */
export interface WarpText {
  width: number;
  height: number;
  rows: { paragraphIndex: number; align?: string; runs: WarpRun[] }[];
  /** Of the first paragraph, which is all that a ring shows. */
  text: string;
}

export function warpTextOfResource({ prop, paragraphs }: WrapTextBody, uuid: string): WarpText {
  const rows = paragraphs.flatMap(({ lines, prop: { align } }, paragraphIndex) =>
    lines.map((line) => ({
      paragraphIndex,
      align,
      runs: line.map((run) => ({
        text: run.text ?? '',
        style: wrapRunCss(run, uuid),
        width: Math.trunc(run.prop.width ?? 0),
        size: pxToPt(run.prop.size ?? 0),
        lineSpacing: pxToPt(run.prop.lineSpacing ?? 0),
      })),
    })),
  );
  const text = paragraphs[0]?.runs.map((run) => run.text ?? '').join('') ?? '';
  return { width: pxToPt(prop.width), height: pxToPt(prop.height), rows, text };
}

function measureRun(run: XMLNode, slideNumber: number): WarpRun {
  const paragraph = run.parent!;
  const body = bodyStyleOf(paragraph.parent!);
  const own = runStyleOf(paragraph, run.childElementOptional('a:rPr'));
  const style = runCss(own, body, partsOf(run).userFonts);
  const [text, size] = [textOf(run, own, slideNumber), sizeOf(own, body)];
  const font = `${style.fontStyle} ${style.fontWeight} ${ptToPx(size)}px ${style.fontFamily}`;
  return {
    text,
    style,
    size,
    width: textWidth(text, font),
    lineSpacing: size * LINE,
  };
}

/** Without measures from the service the text is measured here, and only breaks where its author broke it. */
export function measureWarpText(body: XMLNode, width: number, height: number, slideNumber: number): WarpText {
  const rows: WarpText['rows'] = [];
  for (const [paragraphIndex, paragraph] of body.elementsWithName('a:p').entries()) {
    const align = paragraphStyleOf(paragraph).algn;
    rows.push({ paragraphIndex, align, runs: [] });
    for (const run of paragraph.elements) {
      if (run.name === 'a:br') rows.push({ paragraphIndex, align, runs: [] });
      else if (run.hasChildElementWithName('a:t')) rows.at(-1)!.runs.push(measureRun(run, slideNumber));
    }
  }
  return { width, height, rows, text: rows[0]?.runs.map(({ text }) => text).join('') ?? '' };
}
