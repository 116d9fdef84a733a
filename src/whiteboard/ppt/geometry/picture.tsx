/*
 * Draws a picture fill as SVG inside a box given in pixels. The address comes from the resource
 * loader, and without one nothing is drawn. The fill then goes to one of two layouts, tiled or
 * stretched, and its recolouring steps become a filter on the group around that layout.
 */
import { createElement, useId } from 'react';
import { SvgPicture } from '../../display/index';
import type { ResourceLoader } from '../document';
import { insetsOf, type ImageFill } from '../style';
import type { XMLNode } from '../xml';
import { pictureEffects } from './picture-effects';
import { Tiled, type Size } from './tiles';

/** The part that `a:srcRect` leaves, over the part of the box that `a:fillRect` leaves. */
function Stretched({ url, blipFill, width, height }: Size & { url: string; blipFill: XMLNode }) {
  const inset = insetsOf(blipFill.childElementOptional('a:stretch', 'a:fillRect'));
  const crop = insetsOf(blipFill.childElementOptional('a:srcRect'));
  const shown = {
    width: width * (1 - inset.left - inset.right),
    height: height * (1 - inset.top - inset.bottom),
  };
  // With 0.25 cropped left and right, a part shown 100 wide needs the whole picture 200 wide,
  // moved 50 to the left.
  const whole = {
    width: shown.width / (1 - crop.left - crop.right),
    height: shown.height / (1 - crop.top - crop.bottom),
  };
  // Crops that add up to 1 divide by zero, and larger ones give a negative side.
  if (![whole.width, whole.height].every((side) => side > 0 && side < Infinity)) return null;
  return (
    <svg x={width * inset.left} y={height * inset.top} {...shown}>
      <SvgPicture address={() => url} x={-whole.width * crop.left} y={-whole.height * crop.top} {...whole} />
    </svg>
  );
}

interface PictureProps extends Size {
  fill: ImageFill;
  resourceLoader: ResourceLoader;
}

/** A picture fill, inside an SVG. */
export function Picture({ fill, resourceLoader, ...box }: PictureProps) {
  // Called before the early return, since React needs the same hooks in each render.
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
