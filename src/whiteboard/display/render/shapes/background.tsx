import type { Size } from '../../../primitives';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { BackgroundImage } from '../../../sync/model/index';
import { CNode, HtmlPicture, RenderLayoutMode, type HtmlRendererProps } from '../../engine/index';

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
      {slide ?? <HtmlPicture key={src} address={() => context.convertIdToUrl(src)} {...size} />}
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
