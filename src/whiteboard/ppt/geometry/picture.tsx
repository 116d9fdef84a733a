import { createElement, useEffect, useId, useState } from 'react';
import type { ResourceLoader } from '../document';
import { EmuToPx, insetsOf, parseSTPercentage, STPercentage100, type ImageFill } from '../style';
import type { XMLNode } from '../xml';
import { pictureEffects } from './picture-effects';

/** Pixels. */
interface Size {
  width: number;
  height: number;
}

/** The part that `a:srcRect` leaves, over the part of the box that `a:fillRect` leaves. */
function Stretched({ url, blipFill, width, height }: Size & { url: string; blipFill: XMLNode }) {
  const inset = insetsOf(blipFill.childElementOptional('a:stretch', 'a:fillRect'));
  const crop = insetsOf(blipFill.childElementOptional('a:srcRect'));
  const shown = {
    width: width * (1 - inset.left - inset.right),
    height: height * (1 - inset.top - inset.bottom),
  };
  const whole = {
    width: shown.width / (1 - crop.left - crop.right),
    height: shown.height / (1 - crop.top - crop.bottom),
  };
  if (![whole.width, whole.height].every((side) => side > 0 && side < Infinity)) return null;
  return (
    <svg x={width * inset.left} y={height * inset.top} {...shown}>
      <image
        href={url}
        x={-whole.width * crop.left}
        y={-whole.height * crop.top}
        {...whole}
        preserveAspectRatio="none"
      />
    </svg>
  );
}

function useNaturalSize(url: string): Size | undefined {
  const [size, setSize] = useState<Size>();
  useEffect(() => {
    const image = new Image();
    image.onload = () => setSize({ width: image.naturalWidth, height: image.naturalHeight });
    image.src = url;
    return () => void (image.onload = null);
  }, [url]);
  return size;
}

function Tiled({ url, blipFill, ...box }: Size & { url: string; blipFill: XMLNode }) {
  const id = useId();
  const natural = useNaturalSize(url) ?? { width: 0, height: 0 };
  const { attr } = blipFill.childElement('a:tile');
  const scale = (name: string) => Math.abs(parseSTPercentage(attr.getNumber(name, STPercentage100)));
  const tile = { width: natural.width * scale('sx'), height: natural.height * scale('sy') };
  const corner = attr.getString('algn', 'tl').replace('ctr', '');
  const share = (start: string, end: string) => (corner.includes(start) ? 0 : corner.includes(end) ? 1 : 0.5);
  const x = attr.getNumber('tx', 0) / EmuToPx + share('l', 'r') * (box.width - tile.width);
  const y = attr.getNumber('ty', 0) / EmuToPx + share('t', 'b') * (box.height - tile.height);
  return (
    <>
      <pattern id={id} patternUnits="userSpaceOnUse" x={x} y={y} {...tile}>
        <image href={url} {...tile} preserveAspectRatio="none" />
      </pattern>
      <rect {...box} fill={`url(#${id})`} />
    </>
  );
}

interface PictureProps extends Size {
  fill: ImageFill;
  resourceLoader: ResourceLoader;
}

/** A picture fill, inside an SVG. */
export function Picture({ fill, resourceLoader, ...box }: PictureProps) {
  const id = useId();
  const url = resourceLoader.loadURL(fill.resourceType, fill.resId);
  if (!url) return null;
  const effects = pictureEffects(fill);
  const Layout = fill.tile ? Tiled : Stretched;
  return (
    <g opacity={fill.alphaModFix} filter={effects.length ? `url(#${id})` : undefined}>
      {effects.length > 0 && createElement('filter', { id, colorInterpolationFilters: 'sRGB' }, ...effects)}
      <Layout url={url} blipFill={fill.blipFill} {...box} />
    </g>
  );
}
