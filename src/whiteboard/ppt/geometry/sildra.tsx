import { useId, type CSSProperties, type ReactNode } from 'react';
import type { ResourceLoader } from '../document';
import {
  EmuToPx,
  ensureColor,
  ImageFill,
  isGraded,
  isInvisible,
  toDeg,
  type BorderStyle,
  type Fill,
} from '../style';
import type { XMLNode } from '../xml';
import { evaluateGeometry } from './factory';
import { Gradient } from './gradient';
import { ArrowStyle, fromString, LineEnd, setback, shortened } from './line-end';
import type { ShapePath } from './path';
import { Picture } from './picture';

/** Laid over the fill of a path that is a lit or a shaded face. */
const SHADING = new Map(
  Object.entries({ lighten: '#fff6', lightenLess: '#fff3', darken: '#0006', darkenLess: '#0003' }),
);

/** Pixels. A line of width 0 is still drawn. */
const THINNEST_LINE = 0.75;

/** Sizes in the style, since a host page may have rules for every `svg`. */
export const svgBox = (width: number, height: number): CSSProperties => ({
  position: 'absolute',
  left: 0,
  top: 0,
  // A box without width or height draws nothing, not even a line.
  width: Math.max(width, 1),
  height: Math.max(height, 1),
  maxWidth: 'none',
  overflow: 'visible',
});

interface Painting {
  /** Begins every id in the drawing. */
  identification: string;
  shapeXML: XMLNode;
  paths: ShapePath[];
  /** Pixels. */
  width: number;
  height: number;
  /** A CSS colour in place of the deck's. */
  animated?: string;
}

function Filling({ identification, paths, fill, animated, ...box }: Painting & { fill: Fill }) {
  const id = `${identification}-gradient-fill`;
  const paint = isGraded(fill) ? `url(#${id})` : (animated ?? ensureColor(fill));
  return (
    <g fill={paint} fillRule="evenodd">
      {isGraded(fill) && <Gradient id={id} fill={fill} {...box} />}
      {paths.map(({ d, fill: mode }, i) => (
        <g key={i}>
          <path d={d} />
          {SHADING.has(mode) && <path d={d} fill={SHADING.get(mode)} />}
        </g>
      ))}
    </g>
  );
}

function Outline({ identification, paths, line, animated, ...box }: Painting & { line: BorderStyle }) {
  const id = `${identification}-gradient-line`;
  const color = animated ?? ensureColor(line.color);
  const lineWidth = Math.max(line.width / EmuToPx, THINNEST_LINE);
  const [head, tail] = [fromString(line.headEnd), fromString(line.tailEnd)];
  const [start, end] = [`${identification}-${head}-start`, `${identification}-${tail}-end`];
  const withEnds = (d: string) =>
    d.endsWith('Z') || (head === ArrowStyle.none && tail === ArrowStyle.none)
      ? { d }
      : {
          d: shortened(d, setback(head, lineWidth), setback(tail, lineWidth)),
          markerStart: `url(#${start})`,
          markerEnd: `url(#${end})`,
        };
  return (
    <>
      {isGraded(line.color) && <Gradient id={id} fill={line.color} {...box} />}
      <LineEnd id={start} style={head} at="start" color={color} lineWidth={lineWidth} />
      <LineEnd id={end} style={tail} at="end" color={color} lineWidth={lineWidth} />
      {paths.map(({ d }, i) => (
        <path
          key={i}
          {...withEnds(d)}
          fill="none"
          stroke={isGraded(line.color) ? `url(#${id})` : color}
          strokeWidth={lineWidth}
          strokeDasharray={line.strokeDashArray}
          strokeLinecap={line.cap}
          strokeLinejoin={line.join}
        />
      ))}
    </>
  );
}

function Clipped({ identification, paths, children }: Painting & { children: ReactNode }) {
  const id = `clippath-${identification}`;
  return (
    <g clipPath={`url(#${id})`}>
      <clipPath id={id}>
        {paths.map(({ d }, i) => (
          <path key={i} d={d} clipRule="evenodd" />
        ))}
      </clipPath>
      {children}
    </g>
  );
}

interface FilledProps {
  shapeXML: XMLNode;
  fill: ImageFill;
  resourceLoader: ResourceLoader;
  width: number;
  height: number;
}

/** A picture that doesn't turn with its shape is turned back, and lies over all of the box around it. */
function FillingPicture({ shapeXML: { extraAttr }, fill, resourceLoader, width, height }: FilledProps) {
  const angle = toDeg(extraAttr.getNumber('rot', 0));
  if (!angle || fill.blipFill.attr.getBoolean('rotWithShape', true))
    return <Picture {...{ fill, resourceLoader, width, height }} />;
  const [across, along] = [Math.cos, Math.sin].map((of) => Math.abs(of((angle * Math.PI) / 180)));
  const box = { width: width * across! + height * along!, height: width * along! + height * across! };
  const [x, y] = ['flipH', 'flipV'].map((flip) => (extraAttr.getBoolean(flip) ? -1 : 1));
  const turn = `translate(${width / 2} ${height / 2}) scale(${x} ${y}) rotate(${-angle})`;
  return (
    <g transform={`${turn} translate(${-box.width / 2} ${-box.height / 2})`}>
      <Picture {...{ fill, resourceLoader }} {...box} />
    </g>
  );
}

interface SildraProps {
  shapeXML: XMLNode;
  /** EMU, as drawn. */
  width: number;
  height: number;
  fillColor?: Fill;
  borderStyle: BorderStyle;
  /** CSS colours that an effect puts in place of a solid fill and line. */
  animatedFill?: string;
  animatedStroke?: string;
  /** From 1. */
  slideIndex: number;
  resourceLoader: ResourceLoader;
}

/** Draws a shape's geometry with its fill and outline. `content` lies between the two, cut to the geometry. */
export function Sildra(props: SildraProps & { content?: ReactNode }) {
  const { shapeXML, fillColor, borderStyle, slideIndex, resourceLoader, content } = props;
  // The same shape number comes up in master, layout and slide, and one slide may be on the page twice.
  const identification = `${slideIndex}-${shapeXML.extraAttr.getNumber('spId', 0)}-${useId()}`;
  if (isInvisible(fillColor) && !borderStyle.color && !content) return null;
  const { paths } = evaluateGeometry(shapeXML, props.width, props.height);
  const box = { width: props.width / EmuToPx, height: props.height / EmuToPx };
  const areas = { identification, shapeXML, ...box, paths: paths.filter(({ fill }) => fill !== 'none') };
  const picture = fillColor instanceof ImageFill && (
    <FillingPicture fill={fillColor} {...{ shapeXML, resourceLoader }} {...box} />
  );
  return (
    <svg style={svgBox(box.width, box.height)}>
      {fillColor && !picture && !isInvisible(fillColor) && (
        <Filling {...areas} fill={fillColor} animated={props.animatedFill} />
      )}
      {(picture || content) && (
        <Clipped {...areas}>
          {picture}
          {content}
        </Clipped>
      )}
      {borderStyle.color && (
        <Outline
          {...areas}
          paths={paths.filter(({ stroke }) => stroke)}
          line={borderStyle}
          animated={props.animatedStroke}
        />
      )}
    </svg>
  );
}

/** Cuts its children, which are SVG, to a picture's geometry. */
export const SildraClipping = ({ children, ...props }: SildraProps & { children: ReactNode }) => (
  <Sildra {...props} content={children} />
);
