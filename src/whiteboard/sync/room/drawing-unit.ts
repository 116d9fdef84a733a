import {
  BezierCurvePainter,
  createLayoutDescriptions,
  EnginesHub,
  PluginManager,
  RenderEngine,
  screenshot,
  TavlaLayouts,
  WhiteboardRender,
} from '../../display/index';
import { createDynamicPpt, type DynamicPptOptions, type LoadRenderer } from '../../ppt/bridge/index';
import * as TavlaModel from '../model/index';
import { registerUnit } from '../model/loader/unit';

const createRender = (loadRenderer: LoadRenderer) => ({
  TavlaModel,
  screenshot,
  BezierCurvePainter,
  WhiteboardRender,
  EnginesHub,
  createDynamicPpt: (options: DynamicPptOptions) => createDynamicPpt(options, loadRenderer),
  PluginManager,
  createLayoutDescriptions,
  RenderEngine,
  TavlaLayouts,
});

/** What a displayer finds in its library node: the model, and the half that draws it. */
export interface DrawingModules {
  TavlaModel: typeof TavlaModel;
  TavlaRender: ReturnType<typeof createRender>;
}

/** The drawing model and its renderers, which are fetched apart from the rest of the package. */
export function register(): void {
  registerUnit((resolve) => ({
    'tavla-model': TavlaModel,
    'tavla-render': createRender(resolve('pennet-ppt') as LoadRenderer),
  }));
}
