import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { BackgroundImage } from '../../../sync/model/index';
import { CNode, type HtmlRendererProps } from '../../engine/index';

/** A slide that is a picture. */
export function BackgroundImageComponent({ payload, context, cnode, size }: HtmlRendererProps) {
  const background = payload as BackgroundImage;
  if (!isPilvoWrappedObjectAccessible(background)) return null;
  const sides = [size.width, size.height];
  const [width, height] = context.forcePPTLandscape ? [Math.max(...sides), Math.min(...sides)] : sides;
  return (
    <CNode context={cnode}>
      <img src={context.convertIdToUrl(background.src)} width={width} height={height} alt="" />
    </CNode>
  );
}
