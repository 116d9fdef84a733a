/*
 * The data handed from a layout to its layer component: LayerState is what frames replace, and
 * LayerProps adds the engine and screen, which stay the same for the layout's life.
 */
import type { Size } from '../../../primitives';
import type { CameraStateRecord } from '../camera/camera-state';
import type { ScreenImplement } from '../screen/screen';
import type { ViewScreenContext } from '../screen/screen-context';
import type { ComponentImplement } from '../tree/component';
import type { DefinitionNode, HTMLRenderEngineImplement } from './html-engine';

/** A component in view, with its renderer. */
export interface Item {
  component: ComponentImplement;
  node: DefinitionNode;
}

export interface LayerState {
  camera: CameraStateRecord;
  screenSize: Size;
  context: ViewScreenContext;
  /**
   * In paint order for an SVG engine.
   */
  items: readonly Item[];
}

export interface LayerProps extends LayerState {
  engine: HTMLRenderEngineImplement;
  screen: ScreenImplement;
}
