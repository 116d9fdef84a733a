/** A pinch seldom ends at exactly 1. */
const ABOUT_ONE = 1.01;

/** Whether the user sees only a part of the page. Two fingers then move that part, and make the page small again. */
export const isPageEnlarged = (): boolean => (globalThis.visualViewport?.scale ?? 1) > ABOUT_ONE;

export function onPageZoom(listener: () => void): () => void {
  const { visualViewport } = globalThis;
  visualViewport?.addEventListener('resize', listener);
  return () => visualViewport?.removeEventListener('resize', listener);
}
