import type { CSSProperties } from 'react';

/** Where a layer puts a component's element; a renderer hands it to its `CNode`. */
export interface NodeContext {
  /** The component's id. */
  readonly id: string;
  /** In an SVG layer, the component's place in the scene. */
  readonly transform?: string;
  /** Place and size of the component with its margin. */
  readonly style?: CSSProperties;
}
