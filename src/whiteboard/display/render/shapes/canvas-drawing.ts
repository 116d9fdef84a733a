import type {
  CanvasLeafRenderer,
  CanvasRendererClass,
  ComponentImplement,
  Context2D,
} from '../../engine/index';
import { TrackedValue } from '../tracked-value';
import { rgb, type Drawing, type Figure } from './figure';

interface Traced {
  figure: Figure;
  path: Path2D;
}

interface Picture {
  drawing: Drawing;
  color: string;
  traced: readonly Traced[];
}

function trace(figure: Figure): Traced {
  const path = new Path2D();
  figure.trace(path);
  return { figure, path };
}

const pictureOf = (drawing: Drawing): Picture => ({
  drawing,
  color: rgb(drawing.color),
  traced: drawing.figures.map(trace),
});

/** A closed line with a corner at its start wants a round join there too. */
function paintFigure(context: Context2D, { figure, path }: Traced): void {
  if (figure.strokeWidth === undefined) return context.fill(path);
  context.lineWidth = figure.strokeWidth;
  context.lineCap = figure.ends ?? 'round';
  context.lineJoin = figure.ends ? 'bevel' : 'round';
  context.stroke(path);
}

/** The pictures on show, for hit tests: what is drawn is what can be hit. */
const shown = new WeakMap<ComponentImplement, TrackedValue<Picture>>();

/** Makes a canvas renderer of a shape's drawing. */
export const canvasRendererOf = <Payload extends object>(
  draw: (payload: Payload) => Drawing,
): CanvasRendererClass =>
  class implements CanvasLeafRenderer {
    private readonly picture: TrackedValue<Picture>;

    constructor(component: ComponentImplement) {
      this.picture = new TrackedValue(
        () => pictureOf(draw(component.payload as Payload)),
        () => component.reportChanged(),
      );
      shown.set(component, this.picture);
    }

    get overflow(): number {
      return this.picture.value.drawing.overflow;
    }

    updateContext(): void {}
    refreshPayload(): void {}

    paint(context: Context2D): void {
      const { color, traced } = this.picture.value;
      context.strokeStyle = context.fillStyle = color;
      for (const figure of traced) paintFigure(context, figure);
    }

    dispose(): void {
      this.picture.dispose();
    }
  };

let measuring: Context2D | null | undefined;

/** Whether a point, counted from the shape's corner, lies on its line or within `reach` of it. */
export function isOnDrawing<Payload extends object>(
  component: ComponentImplement,
  draw: (payload: Payload) => Drawing,
  x: number,
  y: number,
  reach: number,
): boolean {
  const { traced } = shown.get(component)?.value ?? pictureOf(draw(component.payload as Payload));
  const context = (measuring ??= document.createElement('canvas').getContext('2d'));
  if (!context) return false;
  context.lineCap = context.lineJoin = 'round';
  return traced.some(({ figure, path }) => {
    context.lineWidth = (figure.strokeWidth ?? 0) + 2 * reach;
    return (
      context.isPointInStroke(path, x, y) ||
      (figure.strokeWidth === undefined && context.isPointInPath(path, x, y))
    );
  });
}
