import type { ComponentType } from 'react';
import type { Size } from '../../primitives';
import type { CameraStateRecord } from './camera/camera-state';
import type { ViewScreenContext } from './screen/screen-context';
import type { VisionsHub } from './screen/visions';
import type { ScreenImplement } from './screen/screen';
import type { ComponentImplement } from './tree/component';
import type { ProtoTree, ProtoTreeDiff } from './tree/proto-tree';

export enum RenderLayoutMode {
  Normal,
  /** A picture of the scene: nothing in it may play, or take part in the room. */
  Preview,
}

/** What a frame brings for the layers; size, context and camera only when they changed. */
export interface RenderFrame {
  screenSize?: Size | undefined;
  context?: ViewScreenContext | undefined;
  camera?: CameraStateRecord | undefined;
  diff: ProtoTreeDiff;
  /** Components with new content. */
  updateSet: ReadonlySet<ComponentImplement>;
  moveSet: ReadonlySet<ComponentImplement>;
  /** Whether components came into or went out of view. */
  isViewChanged: boolean;
  /** While the camera moves, quality may wait. */
  isTransition: boolean;
}

export interface RenderLayoutOptions {
  screen: ScreenImplement;
  initCamera: CameraStateRecord;
  initSize: Size;
  tree: ProtoTree;
  visions: VisionsHub;
  /** Microseconds of one frame's work. */
  onRenderDuration?: ((duration: number) => void) | undefined;
  /** For work that didn't fit into the frame. */
  requestFrame(): void;
}

/** One engine's layer of one screen. */
export interface RenderLayout {
  readonly key: string;
  update(frame: RenderFrame): void;
  /** Mounts the layer. */
  getRender(): ComponentType;
  /** Whether a component of this layer keeps an event for its own element. */
  willInterruptEvent(component: ComponentImplement, event: Event): boolean;
  /** The component that a page element was drawn for. */
  findComponentWithTarget(target: Element): ComponentImplement | undefined;
  dispose(): void;
}

let count = 0;

/** Draws the components that renderers were bound for, each screen in a layer of its own. */
export abstract class AbstractRenderEngine {
  readonly id = `engine-${++count}`;
  /** Where the layer lies in the stack. */
  abstract readonly orderIndex: number | undefined;

  abstract createRenderLayout(options: RenderLayoutOptions): RenderLayout;
}

export const isRenderEngine = (engine: unknown): engine is AbstractRenderEngine =>
  engine instanceof AbstractRenderEngine;
