import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';

const mounted = new WeakMap<HTMLElement, () => void>();

/**
 * Shows `content` in an element of the application, in place of what was there, until the element leaves the
 * page or gets other content. Gives the undo.
 */
export function mountIn(element: HTMLElement, content: ReactNode, onEnd?: () => void): () => void {
  mounted.get(element)?.();
  const host = document.createElement('div');
  element.replaceChildren(host);
  const root = createRoot(host);
  root.render(content);
  let wasShown = host.isConnected;
  const presence = new ResizeObserver(() => {
    if (host.isConnected) wasShown = true;
    else if (wasShown) end();
  });
  presence.observe(host);
  function end(): void {
    if (mounted.get(element) !== end) return;
    mounted.delete(element);
    presence.disconnect();
    host.remove();
    // The page may be rendering right now, and one rendering can't end another.
    queueMicrotask(() => root.unmount());
    onEnd?.();
  }
  mounted.set(element, end);
  return end;
}
