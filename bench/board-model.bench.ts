/*
 * Times the board's model without a browser: loading a snapshot, capturing one, and taking in
 * another member's actions. openBoard() plays the service by logging numbered frames and feeding
 * each one to the image. The strokes are drawn and settled first, then the snapshot figures are
 * taken, and only then come the other member's moves, since those change the same board and
 * lengthen its log.
 */
import { Image, writeSnapshot, type GeneratedAction } from '../src/whiteboard/sync/engine';
import library, { type ApplianceManager } from '../src/whiteboard/sync/model';
import type { BezierCurveRecord } from '../src/whiteboard/sync/model/components/bezier-curve';
import type { BoardFrame } from '../src/wire/board';
import type { Row } from './row';

/** Four actions each. */
const STROKES = 5000;
const MOVES = 5000;
const RUNS = 5;

/**
 * Repeatable, and inside 1280 by 800: n = 40 gives x 1480 % 1280 = 200 and y 2120 % 800 = 520.
 */
const point = (n: number) => ({ x: (n * 37) % 1280, y: (n * 53) % 800 });

const curves = (stroke: number): BezierCurveRecord[] =>
  Array.from({ length: 3 }, (_, i) => ({
    point1: point(stroke + i),
    point2: point(stroke + i + 1),
    point3: point(stroke + i + 2),
    hiddenPoints: 5,
    cubic: [0.1, 0.2, 0.7, 0],
    distance: 60,
  }));

/** A board whose service answers at once, and what it has logged. */
function openBoard() {
  const frames: BoardFrame[] = [];
  const sent: GeneratedAction[] = [];
  const image = new Image({
    library,
    snapshotFrame: { snap: null, session: 'own', ack: 0, member: null },
    callbacks: { onGeneratedActionFrame: (action) => sent.push(action) },
  });
  const log = (content: object) => {
    // Frames count from 1 without gaps: after the two enters, the next is 3.
    const frame = { t: 'f', f: frames.length + 1, ts: 1, ...content } as BoardFrame;
    frames.push(frame);
    image.appendActionFrames([frame]);
  };
  const enter = (a: number, s: string) =>
    log({ a, s, k: 'enter', user: { userId: s, session: s, payload: null }, device: 'desktop' });
  enter(1, 'own');
  enter(2, 'other');
  image.setAllocatedUser(1);
  const settle = () => {
    // splice empties the list as it hands it over, so no action is logged twice.
    for (const { c, name: m, text } of sent.splice(0))
      log({ a: 1, s: 'own', k: 'act', c, m, p: JSON.parse(text) });
  };
  return { image, board: image.trigger as ApplianceManager, frames, settle, log };
}

function draw(board: ApplianceManager, stroke: number): void {
  board.createBezierCurve(point(stroke));
  board.splitBezierCurveTail(curves(stroke), 0);
  board.splitBezierCurveTail(curves(stroke + 3), 0);
  board.completePencilPainting(0, 0);
}

/**
 * The work must be synchronous, as a promise would not be awaited. Each run goes on from the state
 * that the last one left; of five times, index 2 counts.
 */
function median(work: () => unknown): number {
  const times = Array.from({ length: RUNS }, () => {
    const begin = performance.now();
    work();
    return performance.now() - begin;
  });
  return times.toSorted((a, b) => a - b)[Math.floor(RUNS / 2)]!;
}

/** What a full board costs whoever joins it, and what each action of the others costs everybody. */
export default function measure(): Promise<Row[]> {
  const { image, board, frames, settle, log } = openBoard();
  for (let stroke = 0; stroke < STROKES; stroke++) {
    draw(board, stroke);
    settle();
  }
  const note = `${STROKES} strokes, ${frames.length} actions`;
  const text = [...writeSnapshot(image.capture())].join('');
  const load = median(() => {
    // Parsing is part of the time, and each run parses afresh, so no two images share this data.
    const snap = { f: frames.length, ts: 1, d: JSON.parse(text) };
    return new Image({ library, snapshotFrame: { snap, session: 'new', ack: 0, member: null } });
  });
  const capture = median(() => image.capture());
  // Numbers the other member's actions. It keeps rising through both series: 1 begins the stroke,
  // and the first series takes 2 to 25001.
  let c = 0;
  const move = () =>
    log({ a: 2, s: 'other', k: 'act', c: ++c, m: 'updateBezierCurveTail', p: [curves(c)[0], 0] });
  log({ a: 2, s: 'other', k: 'act', c: ++c, m: 'createBezierCurve', p: [point(0)] });
  const foreign = median(() => Array.from({ length: MOVES }, move)) / MOVES;
  // No settle() follows, so the actions of this stroke stay unanswered while the second series of
  // moves comes in.
  draw(board, 0);
  const behind = median(() => Array.from({ length: MOVES }, move)) / MOVES;
  return Promise.resolve([
    { name: 'board loaded from its snapshot', value: `${load.toFixed(0)} ms`, note },
    { name: 'snapshot size', value: `${(text.length / 1e6).toFixed(1)} MB` },
    {
      name: 'board captured for a snapshot',
      value: `${capture.toFixed(1)} ms`,
      note: 'drawing waits that long',
    },
    { name: 'one action of another member', value: `${(foreign * 1000).toFixed(0)} µs` },
    { name: 'the same with a stroke of our own on its way', value: `${(behind * 1000).toFixed(0)} µs` },
  ]);
}
