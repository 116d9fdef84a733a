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
