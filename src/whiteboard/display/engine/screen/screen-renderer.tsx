import {
  Component,
  useSyncExternalStore,
  type ComponentType,
  type CSSProperties,
  type ErrorInfo,
  type ReactNode,
} from 'react';
import type { LoggerFace } from '../../../contract';
import type { RenderLayout } from '../render-engine';

export interface RootState {
  className: string;
  style: CSSProperties | undefined;
}

/** The outermost one first: it holds all others. */
export const wrap = (
  content: ReactNode,
  wrappers: readonly ComponentType<{ children?: ReactNode }>[],
): ReactNode => wrappers.reduceRight((inner, Wrapper) => <Wrapper>{inner}</Wrapper>, content);

interface BoundaryProps {
  logger: LoggerFace;
  onError: (error: Error) => void;
  children: ReactNode;
}

/** A failing component empties its own screen, nothing else. */
class RenderErrorBoundary extends Component<BoundaryProps, { hasError: boolean }> {
  override state = { hasError: false };

  static getDerivedStateFromError(): { hasError: boolean } {
    return { hasError: true };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    this.props.logger.error('rurorozir catch render error: ', error, ' stack: ', componentStack);
    this.props.onError(error);
  }

  override render(): ReactNode {
    return this.state.hasError ? <div data-reason="has rurorozir error" /> : this.props.children;
  }
}

/** The element that holds one screen's layers. */
export class ScreenRenderer {
  private readonly subscribers = new Set<() => void>();

  constructor(
    readonly layouts: readonly RenderLayout[],
    private state: RootState,
    private readonly logger: LoggerFace,
    private readonly onError: (error: Error) => void,
  ) {}

  setState(state: RootState): void {
    this.state = state;
    for (const notify of this.subscribers) notify();
  }

  getRender(): ComponentType {
    const layers = this.layouts.map((layout) => [layout.key, layout.getRender()] as const);
    return () => {
      const { className, style } = useSyncExternalStore(this.subscribe, () => this.state);
      return (
        <RenderErrorBoundary logger={this.logger} onError={this.onError}>
          <div
            className={className}
            style={{ ...style, width: '100%', height: '100%', position: 'relative' }}
          >
            {layers.map(([key, Layer]) => (
              <Layer key={key} />
            ))}
          </div>
        </RenderErrorBoundary>
      );
    };
  }

  private readonly subscribe = (notify: () => void) => {
    this.subscribers.add(notify);
    return () => void this.subscribers.delete(notify);
  };
}
