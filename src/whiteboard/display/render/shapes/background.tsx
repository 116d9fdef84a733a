import { useEffect, useState } from 'react';
import type { Size } from '../../../primitives';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { BackgroundImage } from '../../../sync/model/index';
import { CNode, RenderLayoutMode, type HtmlRendererProps } from '../../engine/index';
import { RETRIES_MS } from '../pictures';

/** Asks again for a picture that didn't come; the address may be another one then. */
function PatientImage({ address, ...size }: Size & { address: () => string }) {
  const [isMissing, setMissing] = useState(false);
  const [tries, setTries] = useState(0);
  useEffect(() => {
    const wait = RETRIES_MS[tries];
    if (!isMissing || wait === undefined) return undefined;
    const timer = setTimeout(() => {
      setMissing(false);
      setTries(tries + 1);
    }, wait);
    return () => clearTimeout(timer);
  }, [isMissing, tries]);
  return <img key={tries} src={address()} {...size} alt="" onError={() => setMissing(true)} />;
}

const landscape = ({ width, height }: Size): Size => ({
  width: Math.max(width, height),
  height: Math.min(width, height),
});

/** What a page is drawn on: a slide of a deck, or a picture. */
export function BackgroundImageComponent({
  screen,
  payload,
  context,
  cnode,
  size: given,
}: HtmlRendererProps) {
  const background = payload as BackgroundImage;
  if (!isPilvoWrappedObjectAccessible(background)) return null;
  const { src } = background;
  const size = context.forcePPTLandscape ? landscape(given) : given;
  const slide = context.dynamicPpt?.drawSlide(src, size, screen.layoutMode === RenderLayoutMode.Preview);
  return (
    <CNode context={cnode}>
      {slide ?? <PatientImage key={src} address={() => context.convertIdToUrl(src)} {...size} />}
    </CNode>
  );
}

/** A press on a trigger, a link or a film starts no selection. Which tools reach them is the stylesheet's say. */
BackgroundImageComponent.willInterruptEvent = (
  _screen: unknown,
  _component: unknown,
  event: Event,
): boolean =>
  event.type === 'pointerdown' &&
  event.target instanceof Element &&
  !!event.target.closest('.ppt-event-source');
