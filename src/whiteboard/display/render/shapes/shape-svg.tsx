/*
 * Renders the shape tool's outlines as SVG. Each builder fixes one outline and takes the rest from
 * the payload; `ShapeSvg` picks the builder by the shape's type and wraps its result in a `CNode`.
 */
import type { ReactElement } from 'react';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import { ShapeType } from '../../../sync/model/appliances/appliance-names';
import type { Shape } from '../../../sync/model/index';
import { CNode, type HtmlRendererProps } from '../../engine/index';
import { rgb } from './figure';
import { drawShape } from './outline';
import { SvgFigure } from './svg-drawing';

type Builder = (props: Pick<HtmlRendererProps, 'payload'>) => ReactElement;

/** One outline in the box, colour and line width of what the shape tool drew. */
const builderOf =
  (type: ShapeType): Builder =>
  ({ payload }) => {
    // The given type wins over the payload's own. Nothing checks here that the payload is still
    // accessible, so whoever calls a builder directly has to do it first.
    const { color, figures } = drawShape(payload as Shape, type);
    return <SvgFigure figure={figures[0]!} color={rgb(color)} />;
  };

export const triangleSvg = builderOf(ShapeType.Triangle);
export const rhombusSvg = builderOf(ShapeType.Rhombus);
export const pentagramSvg = builderOf(ShapeType.Pentagram);
export const speechBalloonSvg = builderOf(ShapeType.SpeechBalloon);

/**
 * The triangle is left out because it is what any type without an entry gets.
 */
const BUILDERS = new Map<string, Builder>([
  [ShapeType.Rhombus, rhombusSvg],
  [ShapeType.Pentagram, pentagramSvg],
  [ShapeType.SpeechBalloon, speechBalloonSvg],
]);

export function ShapeSvg(props: HtmlRendererProps) {
  const shape = props.payload as Shape;
  if (!isPilvoWrappedObjectAccessible(shape)) return null;
  const build = BUILDERS.get(shape.shapeType) ?? triangleSvg;
  return <CNode context={props.cnode}>{build(props)}</CNode>;
}
