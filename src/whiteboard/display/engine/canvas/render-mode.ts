export enum CanvasRenderMode {
  /** Every picture is sharp and whole. */
  HighQuality,
  /** While the zoom changes, the picture before is stretched; it gets sharp afterwards. */
  PerformanceWhileTransition,
}
