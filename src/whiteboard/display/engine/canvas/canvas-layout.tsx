/*
 * Shows a screen's picture on two stacked canvases, one visible at a time. A frame passes through
 * `update` to the painter, which draws on the hidden canvas before the two change places. The
 * React component hands its canvases over when it mounts and withdraws them when it unmounts;
 * without them frames still reach the painter, but nothing is drawn. A new size goes the other
 * way, through the subscribers into the component's style.
 */
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
  type ComponentType,
  type CSSProperties,
} from 'react';
import { steadyNow } from '../../../../base/steady-now';
import type { Size } from '../../../primitives';
import type { RenderFrame, RenderLayout, RenderLayoutOptions } from '../render-engine';
import type { CanvasRenderEngineImplement } from './canvas-engine';
import { Painter } from './painter';

/** Larger canvases stay blank on some tablets; the picture gets coarser instead. */
const MAX_PIXELS = 4096 * 4096;

interface CanvasPair {
  canvas1: HTMLCanvasElement;
  canvas2: HTMLCanvasElement;
}

/**
 * Canvas pixels per CSS pixel. The root is there because the ratio applies to both sides: 8192 by
 * 8192 is four times the limit and gets 0.5. An area of 0 counts as 1, which avoids a division by
 * zero.
 */
const ratioFor = ({ width, height }: Size): number =>
  Math.min(
    Math.max(1, globalThis.devicePixelRatio || 1),
    Math.sqrt(MAX_PIXELS / Math.max(1, width * height)),
  );

/** The page may come to a screen with finer pixels, or be zoomed, and keep its size. Gives the undo. */
function watchPixelRatio(onChange: () => void): () => void {
  let stop = () => {};
  const watch = () => {
    // The query matches just the present ratio, so it reports one change and is then of no use;
    // the listener sets up a new one for the new ratio.
    const query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    const listener = () => {
      watch();
      onChange();
    };
    query.addEventListener('change', listener, { once: true });
    stop = () => query.removeEventListener('change', listener);
  };
  watch();
  // `stop` is replaced with every new query. Returning it directly would remove the first listener
  // only.
  return () => stop();
}

/** One screen's canvas layer: each picture is painted on the hidden canvas of two, which then takes the front. */
export class CanvasRenderLayout implements RenderLayout {
  readonly key: string;
  private readonly painter: Painter;
  private readonly subscribers = new Set<() => void>();
  private screenSize: Size;
  private pair: CanvasPair | undefined;
  private front: 1 | 2 = 1;
  /**
   * The ratio the canvases were last fitted to, compared on each frame to notice a change.
   */
  private ratio = 1;

  constructor(
    private readonly engine: CanvasRenderEngineImplement,
    private readonly options: RenderLayoutOptions,
  ) {
    this.key = engine.id;
    this.screenSize = options.initSize;
    this.painter = new Painter({
      tree: options.tree,
      context: options.screen.context,
      camera: options.initCamera,
      size: options.initSize,
      findRenderer: ({ definition }) => engine.getRenderConstructor(definition),
      renderMode: engine.renderMode,
      requestFrame: options.requestFrame,
      onError: (error) => options.screen.catchRenderError(error),
    });
  }

  update(frame: RenderFrame): void {
    const start = steadyNow();
    const { screenSize = this.screenSize } = frame;
    if (frame.screenSize || ratioFor(screenSize) !== this.ratio) this.resize(screenSize);
    // Runs even without canvases, so that the painting in `setCanvas` starts from the latest
    // frame.
    this.painter.update(frame);
    if (!this.pair) return;
    this.paint();
    this.options.onRenderDuration?.((steadyNow() - start) * 1000);
  }

  setCanvas(pair: CanvasPair | undefined): void {
    this.pair = pair;
    if (!pair) return;
    this.fitCanvases(pair);
    this.paint();
  }

  getRender(): ComponentType {
    const { orderIndex } = this.engine;
    // Made once per `getRender` call, outside the component: a new function on each render would
    // make React subscribe again each time.
    const subscribe = (notify: () => void) => {
      this.subscribers.add(notify);
      return () => void this.subscribers.delete(notify);
    };
    return () => {
      const { width, height } = useSyncExternalStore(subscribe, () => this.screenSize);
      const canvas1 = useRef<HTMLCanvasElement>(null);
      const canvas2 = useRef<HTMLCanvasElement>(null);
      // A layout effect runs once the refs are filled and before the browser paints, so the first
      // picture does not come after an empty one.
      useLayoutEffect(() => {
        this.setCanvas({ canvas1: canvas1.current!, canvas2: canvas2.current! });
        return () => this.setCanvas(undefined);
      }, []);
      // A new ratio only asks for a frame; `update` then sees the difference and refits the
      // canvases.
      useEffect(() => watchPixelRatio(this.options.requestFrame), []);
      const style: CSSProperties = {
        width,
        height,
        position: 'absolute',
        overflow: 'hidden',
        pointerEvents: 'none',
        zIndex: orderIndex,
      };
      return (
        <>
          <canvas key="canvas1" ref={canvas1} style={style} />
          <canvas key="canvas2" ref={canvas2} style={style} />
        </>
      );
    };
  }

  willInterruptEvent(): boolean {
    return false;
  }
  findComponentWithTarget(): undefined {
    return undefined;
  }

  dispose(): void {
    this.painter.dispose();
  }

  private resize(size: Size): void {
    // React compares sizes by identity, so a new size must come as a new object. Freezing applies
    // to the caller's own object, not to a copy. If only the ratio changed, the object is the same
    // and nothing renders again.
    this.screenSize = Object.freeze(size);
    if (this.pair) this.fitCanvases(this.pair);
    for (const notify of this.subscribers) notify();
  }

  private fitCanvases({ canvas1, canvas2 }: CanvasPair): void {
    const { width, height } = this.screenSize;
    this.ratio = ratioFor(this.screenSize);
    for (const canvas of [canvas1, canvas2]) {
      // Setting a canvas's width or height clears it, even to the same value, so a painting has to
      // follow. 800 by 600 at ratio 1.5 becomes 1200 by 900.
      canvas.width = Math.round(width * this.ratio);
      canvas.height = Math.round(height * this.ratio);
    }
    this.show();
  }

  private paint(): void {
    const back = this.front === 1 ? this.pair!.canvas2 : this.pair!.canvas1;
    const context = back.getContext('2d');
    if (!context) return console.warn('cannot find context 2d of canvas');
    // The canvas keeps its transform between pictures, and `clearRect` would be subject to it and
    // could miss part of the surface.
    context.resetTransform();
    context.clearRect(0, 0, back.width, back.height);
    this.painter.paint(context, this.ratio);
    // Comes after the painting: if that throws, or there is no context, the earlier picture stays
    // in front.
    this.front = this.front === 1 ? 2 : 1;
    this.show();
  }

  private show(): void {
    this.pair!.canvas1.style.visibility = this.front === 1 ? 'visible' : 'hidden';
    this.pair!.canvas2.style.visibility = this.front === 2 ? 'visible' : 'hidden';
  }
}
