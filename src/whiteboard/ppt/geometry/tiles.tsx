import { useEffect, useId, useState } from 'react';
import { untilItComes } from '../../../base/missing-files';
import { SvgPicture } from '../../display/index';
import { EmuToPx, parseSTPercentage, STPercentage100 } from '../style';
import type { XMLNode } from '../xml';
import { resolutionOf, type Resolution } from './resolution';

/** Pixels. */
export interface Size {
  width: number;
  height: number;
}

/** Dots per inch of a picture that doesn't say, and of a CSS pixel. */
const USUAL_DOTS = 96;

/** A file that can't be read byte by byte may still be shown. */
const fetchResolution = (url: string): Promise<Resolution | undefined> =>
  fetch(url, { cache: 'force-cache' })
    .then((response) => response.arrayBuffer())
    .then(resolutionOf, () => undefined);

async function measure(url: string, ownDots: number): Promise<Size> {
  const image = Object.assign(new Image(), { src: url });
  const resolution = ownDots ? undefined : fetchResolution(url);
  await image.decode();
  const [x, y] = (await resolution) ?? [ownDots || USUAL_DOTS, ownDots || USUAL_DOTS];
  return { width: (image.naturalWidth * USUAL_DOTS) / x, height: (image.naturalHeight * USUAL_DOTS) / y };
}

/** How large the picture is by its own resolution, or by the one that the deck gives it. */
function usePrintedSize(url: string, ownDots: number): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  useEffect(() => {
    const gone = new AbortController();
    void untilItComes(() => measure(url, ownDots), gone.signal).then(setSize);
    return () => gone.abort();
  }, [url, ownDots]);
  return size;
}

/** Every other column, row or both of `flip` is mirrored, so that the tiles meet in like pixels. */
function Tile({ url, flip, width, height }: Size & { url: string; flip: string }) {
  const [columns, rows] = ['x', 'y'].map((axis) => (flip.includes(axis) ? [1, -1] : [1]));
  return columns!.flatMap((x) =>
    rows!.map((y) => (
      <SvgPicture
        key={`${x} ${y}`}
        address={() => url}
        {...{ width, height }}
        transform={`translate(${x < 0 ? 2 * width : 0} ${y < 0 ? 2 * height : 0}) scale(${x} ${y})`}
      />
    )),
  );
}

/** The picture again and again, from the tile that `algn` lays into a corner, to a side or into the middle. */
export function Tiled({ url, blipFill, ...box }: Size & { url: string; blipFill: XMLNode }) {
  const id = useId();
  const printed = usePrintedSize(url, blipFill.attr.getNumber('dpi', 0));
  const { attr } = blipFill.childElement('a:tile');
  const scale = (name: string) => Math.abs(parseSTPercentage(attr.getNumber(name, STPercentage100)));
  const tile = { width: printed.width * scale('sx'), height: printed.height * scale('sy') };
  const corner = attr.getString('algn', 'tl').replace('ctr', '');
  const share = (start: string, end: string) => (corner.includes(start) ? 0 : corner.includes(end) ? 1 : 0.5);
  const flip = attr.getString('flip', 'none');
  return (
    <>
      <pattern
        id={id}
        patternUnits="userSpaceOnUse"
        x={attr.getNumber('tx', 0) / EmuToPx + share('l', 'r') * (box.width - tile.width)}
        y={attr.getNumber('ty', 0) / EmuToPx + share('t', 'b') * (box.height - tile.height)}
        width={tile.width * (flip.includes('x') ? 2 : 1)}
        height={tile.height * (flip.includes('y') ? 2 : 1)}
      >
        <Tile url={url} flip={flip} {...tile} />
      </pattern>
      <rect {...box} fill={`url(#${id})`} />
    </>
  );
}
