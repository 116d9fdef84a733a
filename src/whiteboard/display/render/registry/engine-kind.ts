/**
 * Names the two ways to draw a screen's shapes: canvas or SVG.
 */
export enum RenderEngine {
  Canvas = 'canvas',
  SVG = 'svg',
}
