import { RenderLayoutMode } from '../render-engine';
import type { ScreenImplement } from '../screen/screen';
import type { ComponentImplement } from '../tree/component';
import { CNode } from './cnode';
import type { HtmlRendererProps } from './html-engine';
import { HtmlPicture, SvgPicture } from './pictures';

export function PreviewPicture({ component, context, cnode, size }: HtmlRendererProps) {
  const { previewURL } = component;
  const Picture = cnode.transform ? SvgPicture : HtmlPicture;
  return (
    <CNode context={cnode}>
      <Picture address={() => context.convertIdToUrl(previewURL!)} {...size} />
    </CNode>
  );
}

/** In a preview, a component that has a picture of itself is drawn as that and not by its renderer. */
export const showsAsPicture = (
  { layoutMode }: ScreenImplement,
  { previewURL }: ComponentImplement,
): boolean => layoutMode === RenderLayoutMode.Preview && Boolean(previewURL);
