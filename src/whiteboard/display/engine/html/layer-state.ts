import type { CameraStateRecord, Size, ViewScreenContext } from '../../../contract';
import type { ScreenImplement } from '../screen/screen';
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
  items: readonly Item[];
}

export interface LayerProps extends LayerState {
  engine: HTMLRenderEngineImplement;
  screen: ScreenImplement;
}
