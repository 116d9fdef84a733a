import type { ReactNode } from 'react';
import { BLACK, COLOR, None, parseSTPercentage, type ImageFill } from '../style';
import type { XMLNode } from '../xml';

const CHANNELS = ['r', 'g', 'b'] as const;
const LIGHTNESS = [0.299, 0.587, 0.114];
/** A colour that is made transparent may be this far off, of 255: compression blurs it. */
const COLOR_SLACK = 6;

const share = (effect: XMLNode, name: string) => parseSTPercentage(effect.attr.getNumber(name, 0));

/** Each channel from its row of weights for red, green and blue and from a constant. */
function matrix(rowOf: (channel: 'r' | 'g' | 'b') => [weights: number[], constant: number]) {
  const rows = CHANNELS.map(rowOf).flatMap(([weights, constant]) => [...weights, 0, constant]);
  return <feColorMatrix values={[...rows, 0, 0, 0, 1, 0].join(' ')} />;
}

const byLightness = (slope: number, constant: number): [number[], number] => [
  LIGHTNESS.map((weight) => weight * slope),
  constant,
];

function duotone(effect: XMLNode, { colorOf }: ImageFill) {
  const [dark = BLACK, light = None] = effect.elements.map((color) => colorOf(color));
  return matrix((channel) => byLightness((light[channel] - dark[channel]) / 255, dark[channel] / 255));
}

function brightness(effect: XMLNode) {
  const [bright, contrast] = [share(effect, 'bright'), share(effect, 'contrast')];
  if (!bright && !contrast) return undefined;
  const slope = contrast > 0 ? 1 / Math.max(1 - contrast, 0.01) : 1 + contrast;
  const constant = (bright / 2 - 0.5) * slope + 0.5 + bright / 2;
  return matrix((channel) => [CHANNELS.map((other) => (other === channel ? slope : 0)), constant]);
}

/** "Set transparent colour", the one use that slide programs make of a change of colour. */
function knockOut(effect: XMLNode, { colorOf }: ImageFill) {
  const [from, to] = ['a:clrFrom', 'a:clrTo'].map((name) =>
    colorOf(effect.childElementOptional(name, COLOR)),
  );
  if (!from || to?.a !== 0) return undefined;
  const near = (level: number) => ({
    type: 'discrete',
    tableValues: Array.from({ length: 256 }, (_, i) => Number(Math.abs(i - level) <= COLOR_SLACK)).join(' '),
  });
  return (
    <>
      <feComponentTransfer>
        <feFuncR {...near(from.r)} />
        <feFuncG {...near(from.g)} />
        <feFuncB {...near(from.b)} />
      </feComponentTransfer>
      <feColorMatrix values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  -1 -1 -1 0 3" />
      <feComposite in="SourceGraphic" operator="in" />
    </>
  );
}

const EFFECTS: Record<string, (effect: XMLNode, fill: ImageFill) => ReactNode> = {
  'a:clrChange': knockOut,
  'a:duotone': duotone,
  'a:grayscl': () => matrix(() => byLightness(1, 0)),
  'a:biLevel': (effect) => matrix(() => byLightness(255, -255 * share(effect, 'thresh'))),
  'a:lum': brightness,
};

/** The steps of an SVG filter that recolours a picture; none for most. */
export function pictureEffects(fill: ImageFill): ReactNode[] {
  const steps = Object.entries(EFFECTS).map(([name, draw]) => {
    const effect = fill.blipFill.childElementOptional('a:blip', name);
    return effect && draw(effect, fill);
  });
  return steps.filter(Boolean);
}
