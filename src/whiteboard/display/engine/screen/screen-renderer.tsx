/*
 * Turns one screen's layers into a single React component, and lets the class, style and touch
 * behaviour of their root element change later without building the layers again. The root state
 * is kept outside React: replacing it notifies the subscribers, and the mounted component then
 * renders with the new values. The browser's page zoom is followed in the same way.
 */
import { useSyncExternalStore, type ComponentType, type CSSProperties, type ReactNode } from 'react';
import { isPageEnlarged, onPageZoom } from '../input/page-zoom';
import type { RenderLayout } from '../render-engine';
import { RenderErrorBoundary } from './render-error-boundary';
import type { ScreenImplement } from './screen';

export interface RootState {
  className: string;
  style: CSSProperties | undefined;
  /**
   * While true, the browser's own touch gestures are off, except those of two fingers on an
   * enlarged page.
   */
  takesTouches: boolean;
}

/** The last one is outermost: what it provides reaches all others. */
export const wrap = (
  content: ReactNode,
  wrappers: readonly ComponentType<{ children?: ReactNode }>[],
): ReactNode => wrappers.reduce((inner, Wrapper) => <Wrapper>{inner}</Wrapper>, content);

/** The element that holds one screen's layers. */
export class ScreenRenderer {
  private readonly subscribers = new Set<() => void>();

  constructor(
    readonly renderLayouts: readonly RenderLayout[],
    private state: RootState,
    private readonly screen: ScreenImplement,
  ) {}

  /**
   * Each change needs a new object: React compares snapshots by identity, so one changed in place
   * would render nothing.
   */
  setState(state: RootState): void {
    this.state = state;
    for (const notify of this.subscribers) notify();
  }

  getRender(): ComponentType {
    // Collected once, outside the component: a layer type that differed between renders would make
    // React mount that layer afresh.
    const layers = this.renderLayouts.map((layout) => [layout.key, layout.getRender()] as const);
    return () => {
      const { className, style, takesTouches } = useSyncExternalStore(this.subscribe, () => this.state);
      const forTwoFingers = useSyncExternalStore(onPageZoom, isPageEnlarged) ? 'pinch-zoom' : 'none';
      return (
        <RenderErrorBoundary screen={this.screen} instead={<div data-reason="has rurorozir error" />}>
          <div
            className={className}
            style={{
              ...style,
              width: '100%',
              height: '100%',
              position: 'relative',
              touchAction: takesTouches ? forTwoFingers : 'auto',
            }}
          >
            {layers.map(([key, Layer]) => (
              <Layer key={key} />
            ))}
          </div>
        </RenderErrorBoundary>
      );
    };
  }

  /**
   * A field and not a method, so that it stays the same function between renders and React needn't
   * subscribe again.
   */
  private readonly subscribe = (notify: () => void) => {
    this.subscribers.add(notify);
    return () => void this.subscribers.delete(notify);
  };
}
