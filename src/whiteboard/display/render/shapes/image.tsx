/*
 * Draws an image shape on a canvas and as SVG, with a dashed box while there is no picture to
 * show. The canvas renderer tracks the shape's source: a change is reported to the component, and
 * `refreshPayload` then reads the source again and loads what is new. When the picture has come,
 * the component is told once more, so that it can be painted. The SVG side keeps no state and
 * leaves the loading to `SvgPicture`.
 */
import { untilItComes } from '../../../../base/missing-files';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { ImageShape } from '../../../sync/model/index';
import {
  CNode,
  SvgPicture,
  type CanvasLeafRenderer,
  type ComponentImplement,
  type Context2D,
  type HtmlRendererProps,
  type ViewScreenContext,
} from '../../engine/index';
import { loadPicture } from '../pictures';
import { TrackedValue } from '../tracked-value';

/** Stands for a picture that is still being uploaded or loaded. */
const PLACEHOLDER = { dash: [5, 5], line: '#EEEEEE', lineWidth: 3, ground: '#F5F5F5' };

export class ImageCanvasRenderer implements CanvasLeafRenderer {
  /**
   * The placeholder's line straddles the edge of the box, so half of it, 1.5 units, lies outside.
   */
  readonly overflow = PLACEHOLDER.lineWidth / 2;
  private readonly source: TrackedValue<string | undefined>;
  private wanted: string | undefined;
  private picture: CanvasImageSource | undefined;
  private loading: AbortController | undefined;

  constructor(
    private readonly component: ComponentImplement,
    private context: ViewScreenContext,
  ) {
    this.source = new TrackedValue(
      () => (component.payload as ImageShape).imageSrc,
      () => component.reportChanged(),
    );
    // Reads `source`, so it has to come after the tracked value is made.
    this.load();
  }

  /**
   * Starts no new load: `fetch` reads the context when it asks for an address, so a new context
   * counts from the next time.
   */
  updateContext(context: ViewScreenContext): void {
    this.context = context;
  }
  refreshPayload(): void {
    this.load();
  }

  paint(context: Context2D): void {
    const { width, height } = this.component;
    if (this.picture) context.drawImage(this.picture, 0, 0, width, height);
    else paintPlaceholder(context, width, height);
  }

  dispose(): void {
    this.loading?.abort();
    this.source.dispose();
  }

  private load(): void {
    // Has to be read even if nothing is new, because reading is what makes the tracked value watch
    // the model again after a change.
    const src = this.source.value;
    if (src === this.wanted) return;
    this.wanted = src;
    // Dropped at once, so that the placeholder shows instead of the former picture while the new
    // one loads. Without a source it stays that way.
    this.picture = undefined;
    this.loading?.abort();
    this.loading = new AbortController();
    if (src) void this.fetch(src, this.loading.signal);
  }

  private async fetch(src: string, signal: AbortSignal): Promise<void> {
    // The address may be another one each time.
    this.picture = await untilItComes(() => loadPicture(this.context.convertIdToUrl(src)), signal);
    this.component.reportChanged();
  }
}

function paintPlaceholder(context: Context2D, width: number, height: number): void {
  context.save();
  context.fillStyle = PLACEHOLDER.ground;
  context.strokeStyle = PLACEHOLDER.line;
  context.lineWidth = PLACEHOLDER.lineWidth;
  context.lineJoin = context.lineCap = 'round';
  context.setLineDash(PLACEHOLDER.dash);
  // The ground goes first, or it would cover the inner half of the line. The saved state keeps the
  // dash and colours from whatever is painted next.
  context.fillRect(0, 0, width, height);
  context.strokeRect(0, 0, width, height);
  context.restore();
}

export function ImageSvg({ payload, cnode, size, context }: HtmlRendererProps) {
  const image = payload as ImageShape;
  // Has to come before any field of the shape is read.
  if (!isPilvoWrappedObjectAccessible(image)) return null;
  const { imageSrc } = image;
  const { line, lineWidth, ground, dash } = PLACEHOLDER;
  // The choice hangs on whether a source is set, not on whether its picture has loaded.
  return (
    <CNode context={cnode}>
      {imageSrc ? (
        <SvgPicture address={() => context.convertIdToUrl(imageSrc)} {...size} />
      ) : (
        <rect
          {...size}
          stroke={line}
          strokeWidth={lineWidth}
          strokeDasharray={dash.join()}
          fill={ground}
          strokeLinejoin="round"
          strokeLinecap="round"
        />
      )}
    </CNode>
  );
}
