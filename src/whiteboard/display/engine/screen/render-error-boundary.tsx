import { Component, type ErrorInfo, type ReactNode } from 'react';
import type { ScreenImplement } from './screen';

interface BoundaryProps {
  screen: ScreenImplement;
  /** What stands in the place of what failed; nothing, if left out. */
  instead?: ReactNode;
  children: ReactNode;
}

/** Keeps a failure within what it is put around. */
export class RenderErrorBoundary extends Component<BoundaryProps, { hasError: boolean }> {
  override state = { hasError: false };

  static getDerivedStateFromError(): { hasError: boolean } {
    return { hasError: true };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    this.props.screen.catchRenderError(error, componentStack);
  }

  override render(): ReactNode {
    const { instead = null, children } = this.props;
    return this.state.hasError ? instead : children;
  }
}
