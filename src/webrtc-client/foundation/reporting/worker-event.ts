import type { ReportFields } from './report-items';
import { toJson } from './json';

/** Bytes that the report service takes of one event. */
const MAX_EVENT_BYTES = 1300;

/** Good enough a measure of UTF-8 text: the wide characters that occur here take three bytes. */
const widthOf = (character: string): number => (character.charCodeAt(0) <= 127 ? 1 : 3);

function piecesOf(text: string, budget: number): string[] {
  const pieces: string[] = [];
  let start = 0;
  let width = 0;
  for (let at = 0; at < text.length; at++) {
    const next = widthOf(text.charAt(at));
    if (width + next > budget && at > start) {
      pieces.push(text.slice(start, at));
      start = at;
      width = 0;
    }
    width += next;
  }
  return [...pieces, text.slice(start)];
}

/** One event, or as many as its long `payload` text needs. */
export function splitWorkerEvent(event: ReportFields): ReportFields[] {
  const { payload } = event;
  if (typeof payload !== 'string' || !payload) return [event];
  const frame = new TextEncoder().encode(toJson({ ...event, payload: '' })).length;
  return piecesOf(payload, MAX_EVENT_BYTES - frame).map((piece) => ({ ...event, payload: piece }));
}
