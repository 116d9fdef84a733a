/*
 * Draws the background of a slide over its whole area. An image fill becomes a picture in an SVG;
 * another fill becomes the CSS background of a plain box.
 */
import type { SlideData } from '../document';
import { Picture, svgBox } from '../geometry';
import { backgroundOf, cssBackground, EmuToPx, ImageFill } from '../style';

export function Background({ slide }: { slide: SlideData }) {
  const fill = backgroundOf(slide.slideXML.childElement('p:sld', 'p:cSld'));
  if (!(fill instanceof ImageFill))
    return <div style={{ position: 'absolute', inset: 0, ...cssBackground(fill) }} />;
  // The slide's size is in EMU, but the SVG and its picture take pixels.
  const size = { width: slide.width / EmuToPx, height: slide.height / EmuToPx };
  return (
    <svg style={svgBox(size.width, size.height)}>
      <Picture fill={fill} resourceLoader={slide.resourceLoader} {...size} />
    </svg>
  );
}
