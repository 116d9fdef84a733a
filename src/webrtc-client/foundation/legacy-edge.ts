/**
 * Wraps the canvas prototype's `getContext` in browsers that have `StyleMedia` but no
 * `documentMode`, so that 'webgl' is asked for as 'experimental-webgl'.
 */
type GetContext = (this: HTMLCanvasElement, kind: string, ...options: unknown[]) => unknown;

/** The old Edge knows WebGL under its first name only. */
export function legacyEdgeWebGLPatch(): void {
  const isOldEdge = 'StyleMedia' in globalThis && !('documentMode' in document);
  if (!isOldEdge) return;
  const prototype = HTMLCanvasElement.prototype as { getContext: GetContext };
  const original = prototype.getContext;
  // Not an arrow function, since `this` must be the canvas it is called on.
  prototype.getContext = function (kind, ...options) {
    return original.call(this, kind === 'webgl' ? 'experimental-webgl' : kind, ...options);
  };
}
