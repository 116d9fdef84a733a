import { gradientCentre, gradientLine, toDeg, type GradientColor } from '../style';
import type { XMLNode } from '../xml';

interface GradientProps {
  id: string;
  fill: GradientColor;
  shapeXML: XMLNode;
  /** Pixels. */
  width: number;
  height: number;
}

/** Degrees in the shape's space. A gradient that doesn't turn with its shape is turned back. */
function rotationIn({ extraAttr }: XMLNode, { rotation, rotWithShape }: GradientColor): number {
  if (rotWithShape) return rotation;
  const unturned = rotation - toDeg(extraAttr.getNumber('rot', 0));
  const unflipped = extraAttr.getBoolean('flipH') ? 180 - unturned : unturned;
  return extraAttr.getBoolean('flipV') ? -unflipped : unflipped;
}

/** In the shape's space, so that one gradient runs through all its paths. */
export function Gradient({ id, fill, shapeXML, width, height }: GradientProps) {
  const stops = fill.colors.map(({ stop, color }, i) => (
    <stop key={i} offset={stop} stopColor={String(color)} />
  ));
  if (!fill.path)
    return (
      <linearGradient
        id={id}
        gradientUnits="userSpaceOnUse"
        {...gradientLine({ rotation: rotationIn(shapeXML, fill), scaled: fill.scaled }, width, height)}
      >
        {stops}
      </linearGradient>
    );
  const { x, y } = gradientCentre(fill);
  const far = [Math.max(x, 1 - x) * width, Math.max(y, 1 - y) * height];
  // A gradient that follows the shape ends at its edge; an ellipse comes nearest to that.
  const radii = fill.path.path === 'circle' ? Math.hypot(...far) : far.join(' ');
  const transform = `translate(${x * width} ${y * height}) scale(${radii})`;
  return (
    <radialGradient id={id} gradientUnits="userSpaceOnUse" cx={0} cy={0} r={1} gradientTransform={transform}>
      {stops}
    </radialGradient>
  );
}
