import { Component, type ErrorInfo, type ReactNode } from 'react';
import type { LogWriter } from '../../primitives';

/** One bad shape is one bad shape: the rest of the slide is drawn. */
export class ShapeBoundary extends Component<
  { logger?: LogWriter; children: ReactNode },
  { failed: boolean }
> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    this.props.logger?.error('catch render error: ', error, ' stack: ', componentStack);
  }

  override render(): ReactNode {
    return this.state.failed ? <div data-reason="render error" /> : this.props.children;
  }
}
