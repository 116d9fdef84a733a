/*
 * Drives a whole board in a browser page and checks it by its pixels, its page elements and the
 * events it reports. Each test starts with a fresh `LocalBoard` in an element of 800 by 600. What
 * goes through `local.room.act` is done by another member, while `local.board` and pointer events
 * on the element act for the member at this screen. With the camera at home, scene point (0, 0)
 * lies at screen point (400, 300), which links the coordinates of drawing with those of clicks and
 * pixels. Painting comes later than the change that causes it, so checks wait for frames or poll.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { createElement } from 'react';
import { cdp, page, userEvent } from 'vitest/browser';
import { DeviceType } from '../primitives';
import { ApplianceNames, ShapeType } from '../sync/model/appliances/appliance-names';
import type { BezierCurveShape } from '../sync/model/index';
import {
  createCanvasRenderEngine,
  createComponentDefinition,
  creatHTMLRenderEngine,
  EnginesHub,
  findDefinition,
  Rurorozir,
  type CanvasLeafRenderer,
  type ComponentImplement,
  type RurorozirEvent,
} from './index';
import { RenderEngine } from './render/registry/engine-kind';
import { ViewVisionMode } from './render/views/view-options';
import { LocalBoard, ME, OTHER } from './testing/local-board';
import { countDifferences, plainRepaint, shownPicture } from './testing/plain-repaint';

let element: HTMLElement;
let local: LocalBoard;

/**
 * The timeout is set inside the frame's callback and runs as a later task. By then the other
 * callbacks of that frame have run too, whatever order they were registered in.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

beforeEach(async () => {
  await page.viewport(800, 600);
  element = document.createElement('div');
  // Fixed at the corner of the window, the element has the same coordinates as the client area, so
  // tests can use screen points as `clientX` and `clientY`.
  element.style.cssText = 'width: 800px; height: 600px; position: fixed; left: 0; top: 0; background: #fff';
  document.body.append(element);
  local = new LocalBoard(element);
});
// `local` may be another board than the one made before the test, as some tests release that one
// and put their own in its place.
afterEach(() => {
  local.view.release();
  element.remove();
});

type Place = readonly [x: number, y: number];

/** Somebody else draws a shape from one scene point to another. */
function drawBy(tool: ApplianceNames, [x, y]: Place, [toX, toY]: Place, state: object = {}): void {
  local.room.act('setMemberState', { currentApplianceName: tool, strokeWidth: 6, ...state });
  local.room.act('onMouseDown', { x, y });
  // Squaring the share for y bends the path, so a pencil stroke isn't just a straight line. From
  // (0, 0) to (100, 100) the moves go to (30, 9), (60, 36) and (100, 100).
  for (const share of [0.3, 0.6, 1])
    local.room.act('onMouseMove', { x: x + (toX - x) * share, y: y + (toY - y) * share * share });
  local.room.act('onMouseUp', { x: toX, y: toY });
}

/**
 * Lays the shapes out in two rows that the hit test below counts on. The upper row starts at x =
 * -380 and goes on in steps of 140, so the rectangle, at index 1, reaches from (-240, -200) to
 * (-130, -110). The outlines of the shape tool follow in a lower row, from y = 20 to 120.
 */
function drawAllKinds(): void {
  const kinds = ['pencil', 'rectangle', 'ellipse', 'straight', 'arrow'] as ApplianceNames[];
  kinds.forEach((tool, i) => drawBy(tool, [i * 140 - 380, -200], [i * 140 - 270, -100 - i * 10]));
  Object.values(ShapeType).forEach((shapeType, i) =>
    drawBy(ApplianceNames.shape, [i * 150 - 380, 20], [i * 150 - 270, 120], { shapeType }),
  );
}

const press = (x: number, y: number) => userEvent.click(element, { position: { x, y } });

describe('the canvas', () => {
  // The width of the picture over 800 gives the pixels per CSS pixel, so the repaint has the same
  // resolution as what is shown: 1600 / 800 = 2 on a screen with finer pixels.
  const differences = (shade?: number) => {
    const shown = shownPicture(element);
    return countDifferences(shown, plainRepaint(local.view.screen, shown.width / 800), shade);
  };

  it('always shows what a plain repaint of all shapes would', async () => {
    const { board, view, room } = local;
    const crowd = Array.from({ length: 60 }, (_, i) => i);
    drawAllKinds();
    for (const i of crowd)
      drawBy(ApplianceNames.pencil, [i * 12 - 380, 150], [i * 11 - 340, 260], { strokeColor: [255, 0, 0] });
    const shapes = () => board.scene.components;
    // Each step goes on from the state that the one before has left, so they can't be reordered
    // freely. 'without a shape', for example, deletes what the selector picked two steps earlier.
    const steps: Record<string, () => unknown> = {
      'as first drawn': () => {},
      panned: () => view.screen.transformCamera({ centerX: 333, centerY: -77 }),
      'panned back': () => view.screen.transformCamera({ centerX: 10, centerY: 10 }),
      'zoomed out': () => view.screen.transformCamera({ scale: 0.37 }),
      'zoomed in': () => view.screen.transformCamera({ scale: 2.6, centerX: -200, centerY: 0 }),
      'at home': () => view.screen.transformCamera({ scale: 1, centerX: 0, centerY: 0 }),
      'with a new stroke': () => drawBy(ApplianceNames.pencil, [-300, -250], [300, 250]),
      'with a moved shape under others': () => {
        room.act('setMemberState', { currentApplianceName: ApplianceNames.selector });
        const { identifier } = shapes()[1]!;
        // Naming the shape picks it without a hit at the pointer. The move by (-60, 360) takes the
        // rectangle from y = -200 to -110 down to y = 160 to 250, among the red strokes that were
        // drawn after it and must stay above it.
        room.act('onMouseDown', { x: 0, y: 0, hitTestIdentifies: [identifier] });
        room.act('onMouseMove', { x: -60, y: 360 });
        room.act('onMouseUp', { x: -60, y: 360 });
      },
      // From now on it is painted from the cache again.
      'at rest': () => new Promise((resolve) => setTimeout(resolve, 700)),
      'without a shape': () => room.act('delete'),
      'with all shapes on the way': () => {
        // The first three operations draw a selection frame around the whole scene. The last two
        // take hold of that selection at (0, 0) and begin to drag it, without letting go, so that
        // the next step finds the drag still running.
        const drag = [
          ['onMouseDown', -900, -900],
          ['onMouseMove', 900, 900],
          ['onMouseUp', 900, 900],
          ['onMouseDown', 0, 0],
          ['onMouseMove', 30, 10],
        ] as const;
        for (const [operation, x, y] of drag) room.act(operation, { x, y });
      },
      'with all shapes further on': () => room.act('onMouseMove', { x: 93, y: -41 }),
      'with all shapes let go': () => room.act('onMouseUp', { x: 93, y: -41 }),
      'at rest again': () => new Promise((resolve) => setTimeout(resolve, 700)),
      'in another order': () => {
        // The selection is made through `board` this time, as the call that brings it to the top
        // is made there as well. The lowest shape becomes the topmost, which changes the picture
        // only where shapes overlap.
        board.setMemberState({ currentApplianceName: ApplianceNames.selector });
        const { identifier } = shapes()[0]!;
        board.onMouseDown({ x: 0, y: 0, hitTestIdentifies: [identifier] });
        board.onMouseUp({ x: 0, y: 0, hitTestIdentifies: [identifier] });
        board.moveSelectedComponentsToTop();
      },
      emptied: () => board.cleanCurrentScene(false),
    };
    for (const [name, change] of Object.entries(steps)) {
      await change();
      // Whoever moves something sees it where it belongs at once; sharp tiles may take their time.
      const patience = name.startsWith('with ') ? { timeout: 0 } : {};
      // Steps without patience get these three frames too, but no further time after them.
      for (let frame = 0; frame < 3; frame++) await nextFrame();
      // The count is wrapped in an object under the step's name, so a failed comparison tells
      // which step went wrong.
      await vi.waitFor(() => expect({ [name]: differences() }).toEqual({ [name]: 0 }), {
        ...patience,
        interval: 20,
      });
    }
    // Two equal pictures could both still show something. Here each byte must be zero, alpha
    // included, so the board is really blank after the last step.
    expect(shownPicture(element).data.some(Boolean)).toBe(false);
  });

  it('paints shapes that come to rest together once each', async () => {
    // Painted twice, the soft edges of a line get darker.
    drawBy(ApplianceNames.rectangle, [-200.5, -100.3], [100.4, 101.2]);
    // The rectangles overlap and have fractional coordinates, which gives them soft edges that a
    // second painting would change.
    drawBy(ApplianceNames.rectangle, [-100.5, -50.4], [200.6, 151.5]);
    // The first round compares right after the drawing, the second one 700 ms later, when the
    // shapes have come to rest.
    for (const rest of [0, 700]) {
      await new Promise((resolve) => setTimeout(resolve, rest));
      await nextFrame();
      expect(differences(2)).toBe(0);
    }
  });

  // Sixty strokes are selected with a frame and dragged. While the drag goes on, the picture has
  // to change without a single call of `stroke`, so the selection must be moved as pixels that are
  // already there.
  it('moves a large selection without painting it again', async () => {
    for (let i = 0; i < 60; i++) drawBy(ApplianceNames.pencil, [i * 10 - 350, -200], [i * 10 - 300, 200]);
    const drag = (operation: 'onMouseDown' | 'onMouseMove' | 'onMouseUp', x: number) =>
      local.room.act(operation, { x, y: x });
    local.room.act('setMemberState', { currentApplianceName: ApplianceNames.selector });
    drag('onMouseDown', -900);
    drag('onMouseMove', 900);
    drag('onMouseUp', 900);
    await nextFrame();
    drag('onMouseDown', 0);
    // Spying on the prototype catches the strokes of each canvas on the page, whichever one the
    // board paints on. The spy still calls the real method, so painting works as usual.
    const stroke = vi.spyOn(CanvasRenderingContext2D.prototype, 'stroke');
    // Counts up over all attempts, so a move never repeats the position before it, which would
    // leave the picture as it was.
    let x = 10;
    const move = async () => {
      drag('onMouseMove', x++);
      await nextFrame();
      await nextFrame();
    };
    // On a slow machine the selection may come to rest between two moves, and is painted then.
    await vi.waitFor(async () => {
      // This first move isn't counted: it gives the board the chance to paint the selection once
      // for the drag. The calls are cleared after it, and just the next move is judged.
      await move();
      const before = shownPicture(element).data;
      stroke.mockClear();
      await move();
      expect(stroke).not.toHaveBeenCalled();
      // Without this check a board that ignored the move altogether would pass, as it makes no
      // strokes either.
      expect(shownPicture(element).data).not.toEqual(before);
    });
    stroke.mockRestore();
  });

  it('gets sharp on a screen with finer pixels', async () => {
    drawAllKinds();
    const session = cdp() as unknown as { send(method: string, params: object): Promise<void> };
    // A width and height of 0 leave the size of the page as it is, so that just the pixel ratio
    // changes.
    const look = (deviceScaleFactor: number) =>
      session.send('Emulation.setDeviceMetricsOverride', {
        width: 0,
        height: 0,
        deviceScaleFactor,
        mobile: false,
      });
    await vi.waitFor(() => expect(shownPicture(element).width).toBe(800));
    // Registered before the ratio is changed, so the following tests get a ratio of 1 back even if
    // this one fails.
    onTestFinished(() => look(1));
    await look(2);
    // The width and the differences are polled together, as the canvas may have its new size, 800
    // * 2 = 1600, before its content has been painted sharply.
    await vi.waitFor(() => expect([shownPicture(element).width, differences()]).toEqual([1600, 0]));
  });

  it('has ink under the pen in the next frame', async () => {
    local.useTool(ApplianceNames.pencil);
    local.board.setMemberState({ strokeColor: [255, 0, 0], strokeWidth: 8 });
    const move = (type: string, clientX: number, clientY: number) =>
      element.firstElementChild!.dispatchEvent(
        new PointerEvent(type, { pointerType: 'mouse', clientX, clientY, bubbles: true }),
      );
    move('pointerdown', 100, 100);
    move('pointermove', 150, 130);
    move('pointermove', 200, 160);
    // One frame and no polling: the point of this test is that the ink isn't late. The pointer is
    // still down, so this is a stroke in progress, not a finished one.
    await nextFrame();
    const { data, width } = shownPicture(element);
    const ratio = width / 800;
    // Four bytes per pixel, row by row. With a ratio of 1 the index is (160 * 800 + 198) * 4 =
    // 512792. The pixel lies 2 to the left of the pointer, well inside a stroke 8 wide, so its
    // colour is full and not softened by an edge.
    const at = (Math.round(160 * ratio) * width + Math.round(198 * ratio)) * 4;
    expect(Array.from(data.slice(at, at + 4))).toEqual([255, 0, 0, 255]);
    move('pointerup', 200, 160);
  });
});

// The broken shape stands between two sound ones and throws when it is painted, rendered as HTML
// and hit. Both neighbours have to come through each of these.
it('a shape that fails to be drawn or hit leaves the others alone, and may be drawn anew', async () => {
  let isMended = false;
  const fail = () => {
    throw new Error('broken');
  };
  class Square implements CanvasLeafRenderer {
    readonly overflow = 0;
    constructor(private readonly component: ComponentImplement) {}
    updateContext() {}
    refreshPayload() {}
    dispose() {}
    paint(context: CanvasRenderingContext2D) {
      if (this.component.id.startsWith('broken')) fail();
      context.fillRect(0, 0, 10, 10);
    }
  }
  const canvas = createCanvasRenderEngine({});
  const html = creatHTMLRenderEngine({});
  const definition = createComponentDefinition({
    name: 'Square',
    hitTest: (_screen, { id }) => id.startsWith('sound') || fail(),
  });
  canvas.bind(definition, Square);
  html.bind(definition)(({ id }) =>
    id.startsWith('broken') && !isMended ? fail() : createElement('i', { id }),
  );
  const log = vi.fn<(...values: unknown[]) => void>();
  // The four levels share one mock, so the count of calls further down covers the whole log,
  // whatever level a failure is reported at.
  const logger = { debug: log, info: log, warn: log, error: log };
  const scene = new Rurorozir(DeviceType.Desktop).createScene(logger);
  const add = (id: string) =>
    scene.addComponent({ id, definition, payload: {}, width: 10, height: 10, originX: 0, originY: 0 });
  ['sound below', 'broken', 'sound above'].forEach(add);
  const screen = scene.createScreen({
    className: '',
    context: local.view.screen.context,
    engines: [canvas, html],
  });
  // The board's own view lets go of the element before the new screen takes it, so what is found
  // in there belongs to the scene of this test.
  local.view.divElement = null;
  screen.divElement = element;
  await vi.waitFor(() => expect(element.querySelectorAll('i')).toHaveLength(2));
  expect(shownPicture(element).data.some(Boolean)).toBe(true);
  expect(screen.hitTest(400, 300, 5).map(({ id }) => id)).toEqual(['sound above', 'sound below']);
  // One call for each way in which the broken shape fails: painting, rendering and the hit test.
  expect(log).toHaveBeenCalledTimes(3);
  isMended = true;
  // `isMended` is a plain variable that the scene knows nothing of, so the screen has to be told
  // to render once more. The third `i` shows that an earlier failure doesn't shut a shape out for
  // good.
  screen.updater.refreshScreenRender();
  await vi.waitFor(() => expect(element.querySelectorAll('i')).toHaveLength(3));
  // This screen isn't part of `local`, so `afterEach` doesn't release it. It has to give up the
  // element here.
  screen.divElement = null;
});

// Three squares 20 wide start at x = 0, 10 and 20, so each covers half of the one before. The
// middle one has no cache, and yet it must stay above the first and below the third.
it('a shape without a cache is painted anew with each frame, in its place among the others', async () => {
  const colors: Record<string, string> = { below: '#f00', float: '#0f0', above: '#00f' };
  class Cached implements CanvasLeafRenderer {
    readonly overflow = 0;
    constructor(private readonly component: ComponentImplement) {}
    updateContext() {}
    refreshPayload() {}
    dispose() {}
    paint(context: CanvasRenderingContext2D) {
      context.fillStyle = colors[this.component.id]!;
      context.fillRect(0, 0, 20, 20);
    }
  }
  class Uncached extends Cached {
    static disableCache = true;
  }
  const canvas = createCanvasRenderEngine({});
  const scene = new Rurorozir(DeviceType.Desktop).createScene(console);
  // The keys come in the order in which they were written, which sets both the stacking and the
  // place: `below` at 0, `float` at 10, `above` at 20.
  const [, float] = Object.keys(colors).map((id, i) => {
    const definition = createComponentDefinition({ name: id });
    canvas.bind(definition, id === 'float' ? Uncached : Cached);
    return scene.addComponent({
      id,
      definition,
      payload: {},
      width: 20,
      height: 20,
      originX: i * 10,
      originY: 0,
    });
  });
  const screen = scene.createScreen({ className: '', context: local.view.screen.context, engines: [canvas] });
  local.view.divElement = null;
  screen.divElement = element;
  const shown = () => {
    const { data, width } = shownPicture(element);
    // Row 305 runs 5 below the top of the squares, and column 400 is x = 0 in the scene. The
    // probes at 5, 15 and 25 meet `below` alone, `float` over `below`, and `above` over `float`.
    const at = (x: number) => 4 * (305 * width + 400 + x);
    return [5, 15, 25].map((x) => data.slice(at(x), at(x) + 3).join(' '));
  };
  await vi.waitFor(() => expect(shown()).toEqual(['255 0 0', '0 255 0', '0 0 255']));
  // Nobody is told of it.
  colors.float = '#ff0';
  // Moving the camera asks for a new frame without touching a shape. One unit is little enough for
  // the probes to stay on the squares.
  screen.transformCamera({ centerY: 1 });
  await vi.waitFor(() => expect(shown()).toEqual(['255 0 0', '255 255 0', '0 0 255']));
  scene.removeComponent(float!);
  // With `float` gone, the probe at 15 meets the red square that lay under it.
  await vi.waitFor(() => expect(shown()).toEqual(['255 0 0', '255 0 0', '0 0 255']));
  screen.divElement = null;
});

it('as parts of an SVG element shapes keep their order when they come back into view', async () => {
  // The first board has to leave the element before another one is made in it.
  local.view.release();
  local = new LocalBoard(element, { renderEngine: RenderEngine.SVG });
  const { screen } = local.view;
  drawBy(ApplianceNames.rectangle, [-300, 0], [0, 100]);
  drawBy(ApplianceNames.rectangle, [-100, 0], [300, 100]);
  const shown = () => [...element.querySelectorAll<SVGElement>('svg g')].map((g) => g.dataset.component);
  const shapes = local.board.scene.components.map(({ identifier }) => identifier);
  // At centre 500 the screen shows x = 100 to 900. The first rectangle ends at 0 and drops out,
  // while the second one reaches to 300 and stays. On the way back the first must be put before
  // the second again, not after it.
  for (const [centerX, expected] of [
    [0, shapes],
    [500, [shapes[1]]],
    [0, shapes],
  ] as const) {
    screen.transformCamera({ centerX });
    await vi.waitFor(() => expect(shown()).toEqual(expected));
  }
});

it('as parts of an SVG element the shape tool draws each of its outlines', async () => {
  local.view.release();
  local = new LocalBoard(element, { renderEngine: RenderEngine.SVG });
  for (const shapeType of [
    ShapeType.Triangle,
    ShapeType.Rhombus,
    ShapeType.Pentagram,
    ShapeType.SpeechBalloon,
  ])
    drawBy(ApplianceNames.shape, [0, 0], [100, 100], { shapeType });
  // Counts the drawing commands of each outline, leaving out the M it starts with. A triangle
  // written as M, L, L, Z gives 3, and a star with ten corners gives 10 in the same way.
  const pieces = () =>
    [...element.querySelectorAll('svg g path')].map(
      (path) => path.getAttribute('d')!.match(/[LQZ]/g)!.length,
    );
  await vi.waitFor(() => expect(pieces()).toEqual([3, 4, 10, 12]));
});

// Each address gets a picture that can't be decoded when it is first asked for, and a good one
// from the second time on. The test passes only if the board asks again by itself.
it('pictures that fail to load at first come later', async () => {
  local.view.release();
  const source = document.createElement('canvas');
  source.getContext('2d')!.fillRect(0, 0, 300, 150);
  const asked = new Set<string>();
  const urlInterrupter = (url: string) =>
    asked.has(url) ? source.toDataURL() : (asked.add(url), 'data:image/png;base64,broken');
  local = new LocalBoard(element, { params: { urlInterrupter } });
  const { board } = local;
  board.putScenes([], [{ name: 'slide', ppt: { src: 'slide.png', width: 400, height: 300 } }]);
  board.changeScene(['slide']);
  board.insertImage({ uuid: 'a', centerX: 0, centerY: 0, width: 100, height: 100, locked: false });
  board.completeImageUpload('a', 'image.png');
  const colorInTheMiddle = () => {
    const { data, width, height } = shownPicture(element);
    // The same as 4 * (height / 2 * width + width / 2). For 800 by 600 that is (480000 + 800) * 2
    // = 961600, the first byte of the pixel at (400, 300).
    return Array.from(data.slice((width * height + width) * 2, (width * height + width) * 2 + 4));
  };
  // 300 is the width of the canvas that the good answer is made from, so the `img` has got past
  // the broken one.
  await vi.waitFor(() => expect(element.querySelector('img')?.naturalWidth).toBe(300));
  await vi.waitFor(() => expect(colorInTheMiddle()).toEqual([0, 0, 0, 255]));
});

it('hits what lies under the pointer, topmost first', () => {
  drawAllKinds();
  const { board, view } = local;
  // Becomes index 9, on top of the others. Its corner at (-240, -150) lies on the left edge of the
  // rectangle with index 1.
  drawBy(ApplianceNames.rectangle, [-240, -150], [0, 0]);
  const names = (x: number, y: number, radius = 4) =>
    view.screen
      .hitTest(x, y, radius)
      .map(({ id }) => board.scene.components.findIndex((c) => c.identifier === id));
  // Screen points; the scene's middle lies at 400, 300.
  expect(names(215, 100)).toEqual([1]);
  // Inside the rectangle with index 1 but 30 or more from its edges, so an unfilled shape is hit
  // on its outline alone.
  expect(names(200, 130)).toEqual([]);
  // The corner of the newer rectangle meets the edge of the older one here, and the newer one
  // comes first.
  expect(names(160, 150)).toEqual([9, 1]);
  expect(names(355, 100)).toEqual([2]);
  // A corner of the ellipse's box, about 20 away from the curve: out of reach for a radius of 4,
  // within reach for the 40 of the next check.
  expect(names(301, 101)).toEqual([]);
  expect(names(301, 101, 40)).toContain(2);
});

// At half size the client point (200, 75) stands for (400, 150) on the board. The origin at the
// top left keeps the corner in place, so dividing by the scale is enough.
it('is drawn on where the pointer is, also in a page that shows it smaller', () => {
  element.style.transform = 'scale(0.5)';
  element.style.transformOrigin = '0 0';
  const at = { pointerType: 'mouse', clientX: 200, clientY: 75, bubbles: true };
  element.firstElementChild!.dispatchEvent(new PointerEvent('pointerdown', at));
  expect(local.events.at(-1)?.pointOnScreen).toEqual({ x: 400, y: 150 });
});

// Neither a `pointerup` nor a `keyup` is sent. The board has to conclude the first from a move
// without buttons, which is then reported as `mouseUp` and not as a move, and the second from the
// window's loss of focus.
it('a button or key that is let go in another window is up', () => {
  const point = (type: string, buttons: number) => {
    const at = { pointerType: 'mouse', clientX: 100, clientY: 100, bubbles: true };
    element.firstElementChild!.dispatchEvent(new PointerEvent(type, { ...at, buttons }));
  };
  point('pointerdown', 1);
  point('pointermove', 1);
  point('pointermove', 0);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift', code: 'ShiftLeft' }));
  window.dispatchEvent(new Event('blur'));
  const kinds = local.events.map(({ kind }) => kind);
  expect(kinds).toEqual(['mouseDown', 'mouseMove', 'mouseUp', 'keyDown', 'keyUp']);
});

describe('a text', () => {
  const myField = () => element.querySelector<HTMLTextAreaElement>('.my-textarea');
  const textOf = () =>
    (local.board.scene.components.at(-1) as { textareaBox?: { originalText: string } }).textareaBox;

  // Leaves each test with an empty text of its own that has the focus. The focus comes some time
  // after the click, and keys sent earlier could miss the field.
  beforeEach(async () => {
    local.useTool(ApplianceNames.text);
    await press(300, 300);
    await vi.waitUntil(() => document.activeElement === myField());
  });

  // Each composition replaces the one before it, and the text on the board follows while it is
  // still open. The inserted text then takes the composition's place, so the result is 你好 and not
  // 你你好.
  it('is typed with an input method, word by word', async () => {
    const session = cdp() as unknown as { send(method: string, params: object): Promise<void> };
    for (const text of ['n', 'ni', '你'])
      await session.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      });
    expect(textOf()?.originalText).toBe('你');
    await session.send('Input.insertText', { text: '你好' });
    await userEvent.keyboard('!');
    expect(textOf()?.originalText).toBe('你好!');
    expect(myField()!.value).toBe('你好!');
  });

  it('gets its first letter, however soon that comes', async () => {
    const before = myField();
    const at = { pointerType: 'mouse', clientX: 100, clientY: 100, bubbles: true };
    const press = () => {
      for (const type of ['pointerdown', 'pointerup'])
        element.firstElementChild!.dispatchEvent(new PointerEvent(type, at));
    };
    // The key comes before any frame does.
    window.addEventListener('keydown', press, { capture: true, once: true });
    // The listener on the window runs before the letter is inserted, and its press begins another
    // text. The `a` has to land in that new field, although the key went down while the old one
    // had the focus. `once` keeps the `b` from beginning a third text.
    await userEvent.keyboard('ab');
    expect(document.activeElement).not.toBe(before);
    expect(textOf()?.originalText).toBe('ab');
  });

  // The box must get the same scale before and after the first letter, with the camera's 0.25
  // having no part in it. A width other than zero shows that the box has been measured.
  it('has the size that was chosen, however small its writer sees the page', async () => {
    local.view.screen.transformCamera({ scale: 0.25 });
    local.board.setMemberState({ textSize: 24 });
    await press(200, 200);
    await vi.waitFor(() => expect(textOf()).toMatchObject({ width: expect.toSatisfy(Boolean), scale: 1.5 }));
    await userEvent.keyboard('a');
    expect(textOf()).toMatchObject({ originalText: 'a', scale: 1.5 });
  });

  it('stays in sight on a smaller board, unless its writer has moved the view off it, until he types on', async () => {
    const { screen } = local.view;
    const resize = async (height: number) => {
      element.style.height = `${height}px`;
      await vi.waitUntil(() => screen.height === height);
    };
    const isInSight = () => {
      const { top, bottom } = myField()!.getBoundingClientRect();
      return top >= 0 && bottom <= screen.height;
    };
    // Near the lower edge of a board 600 high, so shrinking it to 300 would leave the field
    // outside unless the view follows.
    await press(300, 560);
    await vi.waitUntil(() => document.activeElement === myField());
    await userEvent.keyboard('a');
    await resize(300);
    await vi.waitFor(() => expect(isInSight()).toBe(true));

    screen.transformCamera({ centerY: 2000 });
    // The event comes some time after the focus has moved. The promise is made before `focus()` so
    // as not to miss it, and awaited before the resize, so the board can know by then that its
    // writer is elsewhere.
    const isToldOf = new Promise((resolve) =>
      document.addEventListener('selectionchange', resolve, { once: true }),
    );
    const chat = document.body.appendChild(document.createElement('textarea'));
    onTestFinished(() => chat.remove());
    chat.focus();
    await isToldOf;
    await resize(500);
    // The writer moved the view away and left the field, so the resize must not bring the view
    // back. Typing on, as below, does.
    expect(screen.targetCamera.centerY).toBe(2000);

    myField()!.focus();
    await userEvent.keyboard('b');
    await vi.waitFor(() => expect(isInSight()).toBe(true));
  });

  it('of somebody else is read-only here, and this screen sends no size for it', async () => {
    const update = vi.spyOn(local.board, 'updateTextarea');
    local.room.act('setMemberState', { currentApplianceName: ApplianceNames.text });
    local.room.act('onMouseDown', { x: 50, y: 50 });
    local.room.act('onMouseUp', { x: 50, y: 50 });
    const box = { scale: 1, width: 60, height: 22, textLines: [], originalText: 'theirs' };
    local.room.act('updateTextarea', box);
    const field = await vi.waitFor(() => {
      // The text begun in `beforeEach` has a field here as well, so the other member's is found by
      // its content. Until it exists, `found?.readOnly` is undefined and the check is tried again.
      const fields = [...element.querySelectorAll<HTMLTextAreaElement>('.textarea-container textarea')];
      const found = fields.find(({ value }) => value === 'theirs');
      expect(found?.readOnly).toBe(true);
      return found!;
    });
    // Gives this screen the time in which it would send a size. Updates for the member's own text
    // are allowed, so the check below looks for the other text's identifier alone.
    await nextFrame();
    expect(field.className).toBe('editable-textarea');
    const theirs = local.board.scene.components.at(-1)!;
    expect(update.mock.calls.map(([, identifier]) => identifier)).not.toContain(theirs.identifier);
  });
});

it('the float bar acts on the selection, and its clicks never reach the board', async () => {
  drawBy(ApplianceNames.rectangle, [-100, 0], [100, 100]);
  local.useTool(ApplianceNames.selector);
  // The rectangle's left edge lies at screen x = 300, so this hits its outline.
  await press(301, 350);
  await userEvent.click(page.getByRole('button', { name: 'Duplicate' }));
  expect(local.board.scene.componentsCount).toBe(2);
  const heard = local.events.filter(({ kind }) => kind === 'mouseDown').length;
  await userEvent.click(page.getByRole('button', { name: 'Delete' }));
  expect(local.board.scene.componentsCount).toBe(1);
  // Taken before the click on Delete and compared after it: the click has removed a shape without
  // being heard as a press on the board.
  expect(local.events.filter(({ kind }) => kind === 'mouseDown')).toHaveLength(heard);
});

// The text begins at x = 300 on a board 344 wide, so a bar that simply started at the text would
// run out on the right.
it('all tools and colours for a text lie on the board of a phone, also at its edge', async () => {
  element.style.width = '344px';
  await vi.waitUntil(() => local.view.screen.width === 344);
  local.useTool(ApplianceNames.text);
  await press(300, 300);
  await vi.waitUntil(() => document.activeElement?.matches('.my-textarea'));
  await userEvent.keyboard('Hey');
  const outside = () =>
    [...element.querySelectorAll('.float-bar button')]
      .filter((button) => button.getBoundingClientRect().right > 344)
      .map((button) => button.ariaLabel);
  await userEvent.click(page.getByRole('button', { name: 'Text colour' }));
  expect(outside()).toEqual([]);
  local.useTool(ApplianceNames.selector);
  // The view glides back from the text that has ended.
  const { screen } = local.view;
  await vi.waitUntil(() => screen.shownCamera.centerX === screen.targetCamera.centerX);
  await userEvent.click(element.querySelector('.textarea-container')!, { force: true });
  // Without a bar on the page the list of buttons outside would be empty as well, so the bar must
  // be seen first.
  await expect.element(page.getByRole('button', { name: 'Delete' })).toBeVisible();
  expect(outside()).toEqual([]);
});

it('a handle resizes the selection', async () => {
  drawBy(ApplianceNames.rectangle, [-100, 0], [100, 100]);
  local.useTool(ApplianceNames.selector);
  await press(301, 350);
  const handle = await vi.waitUntil(() => element.querySelector('[data-target="RB"]'));
  const fire = (type: string, target: EventTarget, clientX: number, clientY: number) =>
    target.dispatchEvent(new PointerEvent(type, { pointerType: 'mouse', clientX, clientY, bubbles: true }));
  fire('pointerdown', handle, 500, 400);
  // The moves go to the window and never pass through the handle or the board's element, as when
  // the pointer has left them in the middle of a drag.
  for (const x of [520, 560, 600]) fire('pointermove', window, x, 450);
  expect(element.firstElementChild!.innerHTML).toContain('operation-point-desktop');
  fire('pointerup', window, 600, 450);
  const [shape] = local.board.scene.components as BezierCurveShape[];
  // The pointer went from (500, 400) to (600, 450) and the opposite corner stayed, so 200 by 100
  // grew by 100 and 50.
  expect([shape!.width, shape!.height]).toEqual([300, 150]);
});

it('asks a definition for the part under the pointer, where no page element names one', () => {
  drawBy(ApplianceNames.rectangle, [-100, 0], [100, 100]);
  const { view, board } = local;
  const [component] = view.screen.hitTest(300, 350, 5);
  const engines = new EnginesHub(RenderEngine.Canvas);
  // The real record has to be fetched before the method is replaced, as it serves as the base of
  // the mocked one.
  const record = findDefinition(engines, board.scene.components[0]!);
  // Set on the prototype, the spy also answers for the hub that the view itself uses.
  const spy = vi.spyOn(EnginesHub.prototype, 'findDefinition');
  spy.mockReturnValue({ ...record, findTarget: (_shape, { x }) => (x < 0 ? 'left' : undefined) });
  onTestFinished(() => spy.mockRestore());
  const at = (x: number) => view.getTargetsMap({ component, pointOnScene: { x, y: 50 } } as RurorozirEvent);
  // Where the definition names no part, the result is undefined as a whole and not a map with an
  // empty entry.
  expect([at(-100), at(100)]).toEqual([{ [component!.id]: 'left' }, undefined]);
});

describe('views', () => {
  it('show any page small, whole or as the screen would, as long as its element is there', async () => {
    const { board, view } = local;
    drawBy(ApplianceNames.rectangle, [0, 0], [600, 300], { strokeWidth: 10 });
    board.putScenes([], [{ name: 'other' }]);
    board.changeScene(['other']);
    const small = document.createElement('div');
    element.after(small);
    const inkAt = (x: number, y: number) => {
      const { data, width } = shownPicture(small);
      return data[(y * width + x) * 4 + 3]! > 0;
    };
    // The page to be shown is not the current one any more. At a tenth of the size the rectangle's
    // corner lies at (40, 30) and its upper edge runs to the right from there, through (60, 30)
    // but not (20, 30).
    view.scenePreview('/init', small, 80, 60);
    // A tenth of the screen: the corner lies in the middle.
    await vi.waitFor(() => expect([inkAt(60, 30), inkAt(20, 30)]).toEqual([true, false]));
    view.fillSceneSnapshot('/init', small, 80, 60);
    // Fitted as a whole, 600 by 300 becomes about 80 by 40 with 10 left above and below. The upper
    // edge now runs near y = 10, and the middle is empty.
    await vi.waitFor(() => expect([inkAt(20, 10), inkAt(40, 30)]).toEqual([true, false]));
    // The snapshot has taken the place of the preview in the same element instead of being added
    // to it.
    expect(small.childElementCount).toBe(1);
    small.remove();
    await vi.waitFor(() => expect(small.childElementCount).toBe(0));
  });

  it('show where others point, not where their own member does, and only on the page that all look at', async () => {
    const { room, board, view } = local;
    const laser = { currentApplianceName: ApplianceNames.laserPointer };
    board.setMemberState(laser);
    room.act('setMemberState', laser);
    room.act('onMouseMove', { x: 10, y: 20 });
    board.onMouseMove({ x: 0, y: 0 });
    const pointers = () =>
      [...element.querySelectorAll('.member-cursor:not(.at-rest) > .laser-pointer')].map(
        (p) => p.parentElement!.dataset.component,
      );
    await vi.waitFor(() => expect(pointers()).toEqual([`laser-pointer-${OTHER}`]));
    board.putScenes([], [{ name: 'other' }]);
    // In this mode the view can look at a page of its own while the room stays on `/init`, where
    // the other member points.
    view.mode = ViewVisionMode.Freedom;
    view.focusScenePath = '/other';
    await vi.waitFor(() => expect(pointers()).toEqual([]));
    view.focusScenePath = '/init';
    await vi.waitFor(() => expect(pointers()).toHaveLength(1));
  });

  it('have one writer at most, and the others see the board as nobody', () => {
    const { hub, view } = local;
    const second = hub.createView();
    const changed = vi.fn<(view: unknown) => void>();
    hub.callbacks.on('onWritableViewChanged', changed);
    expect(() => (second.mode = ViewVisionMode.Writable)).toThrow('it should be singleton');
    // The refused attempt leaves the second view in the mode it had, with 0 as its observer.
    expect([second.mode, second.screen.context.observerId]).toEqual([ViewVisionMode.FollowSceneAndCamera, 0]);
    expect([hub.writableView, view.screen.context.observerId]).toEqual([view, ME]);
    view.mode = ViewVisionMode.FollowScene;
    // A single call, for the writer that stepped down. The attempt that was refused has told
    // nobody anything.
    expect(changed.mock.calls).toEqual([[null]]);
    second.release();
    // The id of the released view isn't given out again.
    expect(hub.createView().id).toBe('3');
  });
});
