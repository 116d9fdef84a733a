import type {
  CanvasLeafRenderer,
  CanvasRendererClass,
  ComponentImplement,
  Context2D,
} from '../../engine/index';
import { TrackedValue } from '../tracked-value';
import { rgb, type Drawing, type Figure } from './figure';

/** Without the figure, which holds a copy of all its points: a path has them already. */
interface Traced extends Pick<Figure, 'strokeWidth' | 'ends'> {
  path: Path2D;
}

interface Picture {
  overflow: number;
  color: string;
  traced: readonly Traced[];
}

function trace(figure: Figure): Traced {
  const path = new Path2D();
  figure.trace(path);
  return { path, strokeWidth: figure.strokeWidth, ends: figure.ends };
}

const pictureOf = (drawing: Drawing): Picture => ({
  overflow: drawing.overflow,
  color: rgb(drawing.color),
  traced: drawing.figures.map(trace),
});

/** A closed line with a corner at its start wants a round join there too. */
function paintFigure(context: Context2D, { path, strokeWidth, ends }: Traced, color: string): void {
  if (strokeWidth === undefined) {
    context.fillStyle = color;
    return context.fill(path);
  }
  context.strokeStyle = color;
  context.lineWidth = strokeWidth;
  context.lineCap = ends ?? 'round';
  context.lineJoin = ends ? 'bevel' : 'round';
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
      return this.picture.value.overflow;
    }

    updateContext(): void {}
    refreshPayload(): void {}

    paint(context: Context2D): void {
      const { color, traced } = this.picture.value;
      for (const figure of traced) paintFigure(context, figure, color);
    }

    dispose(): void {
      this.picture.dispose();
    }
  };
