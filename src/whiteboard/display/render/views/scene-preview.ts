/*
 * Renders one page a second time, at a fixed small size, inside an element of the application. The
 * constructor replaces the element's content with its own host, ties a render to the screen it was
 * given and focuses that render on the page; `fit` may then move the camera over the page's
 * content. An observer on the host notices when it has left the document and calls `release`,
 * which ends by telling the creator through `onRelease`.
 */
import { RectangleAdapterMode, type Rectangle, type Size } from '../../../contract';
import { textOfPath } from '../../../sync/model/scenes/scene-path';
import { unionOf } from '../../engine/geometry';
import type { ScreenImplement } from '../../engine/index';
import { WhiteboardRender } from '../registry/whiteboard-render';
import type { BoardViewsContext } from './views-hub';

interface ScenePreviewOptions {
  screen: ScreenImplement;
  path: readonly string[];
  element: HTMLElement;
  size: Size;
  context: BoardViewsContext;
  onRelease(): void;
}

/** One page, small, in an element of the application. It follows its page until the element goes. */
export class ScenePreview {
  readonly screen: ScreenImplement;
  private readonly host = document.createElement('div');
  private readonly render: WhiteboardRender;
  /**
   * Leaving the document takes the host's size to zero, which wakes the observer. A wake-up while
   * the host is still connected, such as the first one after `observe`, does nothing.
   */
  private readonly presence = new ResizeObserver(() => this.host.isConnected || this.release());

  constructor(private readonly options: ScenePreviewOptions) {
    const { screen, path, element, size, context } = options;
    this.screen = screen;
    this.host.style.cssText = `width: ${size.width}px; height: ${size.height}px`;
    element.replaceChildren(this.host);
    this.render = new WhiteboardRender(screen, context.applianceManager, context.engines);
    this.render.floatBarMask = true;
    this.render.focusScenePath = textOfPath(path);
    screen.divElement = this.host;
    screen.refreshSize(size.width, size.height);
    this.presence.observe(this.host);
  }

  /** Shows all that the page holds. */
  fit(): void {
    const { context, path } = this.options;
    const scene = context.applianceManager.scenes.getScene(path);
    const rectangles: readonly Rectangle[] = scene?.components ?? [];
    // An unknown or empty page leaves the camera as it is; `reduce` without a start value would
    // throw on an empty list.
    if (!rectangles.length) return;
    const { originX, originY, width, height } = rectangles.reduce(unionOf);
    const adapterMode = RectangleAdapterMode.Centering;
    this.screen.adaptRectangle({ originX, originY, width, height, adapterMode });
  }

  release(): void {
    // Comes first, because removing the host below would otherwise wake the observer and run this
    // a second time.
    this.presence.disconnect();
    this.screen.divElement = null;
    this.render.release();
    this.host.remove();
    this.options.onRelease();
  }
}
