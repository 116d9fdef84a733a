/*
 * Builds a slide as a stack in one clipped box: background first, then the shape trees of the
 * parts that are shown, then whatever the caller lays on top. partsShown decides which parts take
 * part, and each one's tree goes to a ShapeGroup with a fresh enclosure at depth 0. Layers is
 * memoised on the slide data, so new children alone don't draw the shapes again.
 */
import { memo, type CSSProperties, type ReactNode, type Ref } from 'react';
import { adoptRules } from '../../../base/style-sheets';
import { shapeTreeOf, type SlideData } from '../document';
import { useSlide } from '../slide-context';
import { toPt } from '../style';
import type { XMLDocumentNode } from '../xml';
import { Background } from './background';
import { ShapeBoundary } from './boundary';
import { ShapeGroup } from './shape-group';
import rules from './slide.css?inline';

// Runs once, when the module is loaded, and is skipped where there is no document, as on a server.
if (typeof document !== 'undefined') adoptRules(document, rules);

/** Text inherits none of these from the page around the slide. */
const LAYERS = {
  position: 'absolute',
  inset: 0,
  isolation: 'isolate',
  pointerEvents: 'none',
  direction: 'ltr',
  fontFamily: 'sans-serif',
  fontVariantLigatures: 'none',
  letterSpacing: 0,
  wordSpacing: 0,
  wordBreak: 'normal',
  overflowWrap: 'break-word',
  textIndent: 0,
  textTransform: 'none',
  // Lines break at the same word at any zoom, and Chinese punctuation keeps its full width.
  textRendering: 'geometricPrecision',
  textSizeAdjust: 'none',
  textSpacingTrim: 'space-all',
} as CSSProperties;

const showsWhatIsBelow = ({ element }: XMLDocumentNode) =>
  element?.attr.getBoolean('showMasterSp', true) ?? true;

/**
 * The order is that of painting, from the bottom up. The slide's flag is asked first, because it
 * removes the layout as well and makes the layout's own flag irrelevant.
 */
function partsShown({ masterXML, layoutXML, slideXML }: SlideData): XMLDocumentNode[] {
  if (!showsWhatIsBelow(slideXML)) return [slideXML];
  return showsWhatIsBelow(layoutXML) ? [masterXML, layoutXML, slideXML] : [layoutXML, slideXML];
}

const Layers = memo(function Layers({ slide }: { slide: SlideData }) {
  const { animeContext } = useSlide();
  return (
    <div className="ppt-layers" style={LAYERS}>
      <ShapeBoundary logger={slide.logger}>
        <Background slide={slide} />
      </ShapeBoundary>
      {partsShown(slide).map((part) => {
        const tree = shapeTreeOf(part);
        // Depth 0 tells ShapeGroup that this is a tree and not a group, so its id isn't used for
        // effects or triggers.
        const enclosure = {
          slide,
          flipH: false,
          depth: 0,
          animeContext: part === slide.slideXML ? animeContext : undefined,
        };
        return tree && <ShapeGroup key={part.runtime.kind} shapeGroupXML={tree} enclosure={enclosure} />;
      })}
    </div>
  );
});

interface SlideLayersProps {
  data: SlideData;
  className?: string;
  slideRef?: Ref<HTMLDivElement>;
  children?: ReactNode;
}

/** The slide's box: background, the shapes of master, layout and slide, and then the children. */
export function SlideLayers({ data, className, slideRef, children }: SlideLayersProps) {
  const size = { width: toPt(data.width), height: toPt(data.height) };
  return (
    <div
      ref={slideRef}
      className={className}
      style={{ ...size, position: 'relative', overflow: 'hidden', background: '#fff' }}
    >
      <Layers slide={data} />
      {children}
    </div>
  );
}
