/*
 * Runs in the measured page and turns gestures into one input event per animation frame. open()
 * must come first: it builds the board or a plain page, keeps it in the module's subject and times
 * its first picture. run() then sends events to that subject and returns the gaps between frames.
 * Each gesture starts from what the earlier ones left behind, so their order counts.
 */
import { LocalBoard } from '../../src/whiteboard/display/testing/local-board';
import { ApplianceNames } from '../../src/whiteboard/sync/model/appliances/appliance-names';
import { PlainPage } from './plain-page';
import { makeStrokes, type Stroke } from './strokes';

export type Kind = 'board' | 'repaint' | 'move pixels';
export type Gesture = 'pan' | 'zoom' | 'draw' | 'drag';

/** What is measured: each call is one input event. */
export type Subject = Record<Gesture, (event: number) => void>;

/**
 * Events in one round: pan and zoom go one way for 30 and back for 30, and the pointer goes down
 * at 0 and up at 59. A run of 180 is three full rounds, so it ends with the pointer up.
 */
const PERIOD = 60;
/** Scene units from the middle, beyond every stroke. */
const FAR = 5000;

class BoardPage implements Subject {
  constructor(
    private readonly element: HTMLElement,
    private readonly board: LocalBoard,
  ) {}

  static open(element: HTMLElement, strokes: readonly Stroke[]): { subject: BoardPage; show: () => void } {
    // The strokes go into a board on a detached element, so loading them is over before open()
    // starts its clock.
    const board = new LocalBoard(document.createElement('div'));
    board.useTool(ApplianceNames.pencil);
    const actions = strokes.flatMap(({ head, curves }) => [
      ['createBezierCurve', head] as const,
      ['splitBezierCurveTail', curves, 0] as const,
      ['completePencilPainting', 0, 0] as const,
    ]);
    board.room.actAll(actions);
    return { subject: new BoardPage(element, board), show: () => (board.view.divElement = element) };
  }

  pan(event: number): void {
    const way = event % PERIOD < PERIOD / 2 ? 9 : -9;
    this.fire(new WheelEvent('wheel', { deltaX: way, deltaY: way / 2, ...HERE }));
  }
  zoom(event: number): void {
    this.fire(
      new WheelEvent('wheel', { deltaY: event % PERIOD < PERIOD / 2 ? 4 : -4, ctrlKey: true, ...HERE }),
    );
  }
  draw(event: number): void {
    if (event % PERIOD === 0) this.point('pointerdown', event);
    this.point('pointermove', event);
    if (event % PERIOD === PERIOD - 1) this.point('pointerup', event);
  }
  /** All strokes at once. */
  drag(event: number): void {
    if (event === 0) this.selectAll();
    if (event % PERIOD === 0) this.point('pointerdown', event);
    this.point('pointermove', event);
    if (event % PERIOD === PERIOD - 1) this.point('pointerup', event);
  }

  /**
   * Calls the board directly, as corners this far out lie outside the window. The selector stays
   * chosen afterwards and only open() picks the pencil, so draw has to run before drag.
   */
  private selectAll(): void {
    const { board } = this.board;
    this.board.useTool(ApplianceNames.selector);
    board.onMouseDown({ x: -FAR, y: -FAR });
    board.onMouseMove({ x: FAR, y: FAR });
    board.onMouseUp({ x: FAR, y: FAR });
  }
  private point(type: string, event: number): void {
    const [clientX, clientY] = [300 + (event % PERIOD) * 8, 400 + Math.sin(event / 5) * 90];
    this.fire(new PointerEvent(type, { pointerType: 'mouse', clientX, clientY, bubbles: true }));
  }
  private fire(event: Event): void {
    this.element.firstElementChild!.dispatchEvent(event);
  }
}

const HERE = { clientX: 500, clientY: 300, bubbles: true, cancelable: true };

const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

let subject: Subject;

/** Ms until the first picture stood on the screen. */
export async function open(kind: Kind, count: number): Promise<number> {
  const element = document.body.appendChild(document.createElement('div'));
  element.style.cssText = 'position: fixed; inset: 0';
  const strokes = makeStrokes(count, innerWidth, innerHeight);
  const page = kind === 'board' ? BoardPage.open(element, strokes) : PlainPage.open(element, strokes, kind);
  ({ subject } = page);
  const start = performance.now();
  page.show();
  // The frame after the next begins when the first picture is out.
  for (let i = 0; i < 3; i++) await nextFrame();
  return performance.now() - start;
}

/** Ms between frames, with one event for each. */
export async function run(gesture: Gesture, events: number): Promise<number[]> {
  const frames = [await nextFrame()];
  for (let event = 0; event < events; event++) {
    // The await goes on right after the frame callback, before the browser paints, so slow work
    // here delays the next stamp.
    subject[gesture](event);
    frames.push(await nextFrame());
  }
  // Stamps 0, 16 and 50 give gaps of 16 and 34: slice(1) shifts the list, so frames[i] is the
  // stamp before time.
  return frames.slice(1).map((time, i) => time - frames[i]!);
}
