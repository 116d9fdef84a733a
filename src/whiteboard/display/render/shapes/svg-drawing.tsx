/*
 * Turns drawings into SVG elements. `svgRendererOf` wraps a drawing function in a renderer, which
 * makes the drawing anew at each render and hands its figures to `SvgFigure` in order, so later
 * ones lie on top.
 */
import { isPilvoWrappedObjectAccessible, type Synced } from '../../../sync/engine/index';
import { CNode, type HtmlRenderer, type HtmlRendererProps } from '../../engine/index';
import { rgb, SvgPath, type Drawing, type Figure } from './figure';

export function SvgFigure({ figure, color }: { figure: Figure; color: string }) {
  const path = new SvgPath();
  figure.trace(path);
  // Compared with undefined because a width of 0 still means a line, not a filled figure.
  if (figure.strokeWidth === undefined) return <path d={path.toString()} fill={color} />;
  return (
    <path
      d={path.toString()}
      stroke={color}
      strokeWidth={figure.strokeWidth}
      fill="none"
      strokeLinejoin={figure.ends ? 'bevel' : 'round'}
      strokeLinecap={figure.ends ?? 'round'}
    />
  );
}

/** Makes an SVG renderer of a shape's drawing. */
export const svgRendererOf = <Payload extends Synced>(draw: (payload: Payload) => Drawing): HtmlRenderer =>
  function SvgDrawing({ payload, cnode }: HtmlRendererProps) {
    // Comes before `draw`, which reads the payload's fields.
    if (!isPilvoWrappedObjectAccessible(payload as Payload)) return null;
    const { color, figures } = draw(payload as Payload);
    return (
      <CNode context={cnode}>
        {figures.map((figure, i) => (
          <SvgFigure key={i} figure={figure} color={rgb(color)} />
        ))}
      </CNode>
    );
  };
