import { RenderEngine, type TavlaModel as Model } from '../../contract';
import {
  BezierCurvePainter,
  createLayoutDescriptions,
  EnginesHub,
  PluginManager,
  screenshot,
  TavlaLayouts,
  WhiteboardRender,
} from '../../display/index';
import { createDynamicPpt, type DynamicPptOptions, type LoadRenderer } from '../../ppt/bridge/index';
import * as TavlaModel from '../model/index';
import { registerUnit } from '../model/loader/unit';

/** The drawing model and its renderers, which are fetched apart from the rest of the package. */
export function register(): void {
  registerUnit((resolve) => {
    const model = TavlaModel as unknown as Model;
    const loadRenderer = resolve('pennet-ppt') as LoadRenderer;
    const render = {
      TavlaModel: model,
      screenshot,
      BezierCurvePainter,
      WhiteboardRender,
      EnginesHub,
      createDynamicPpt: (options: DynamicPptOptions) => createDynamicPpt(options, loadRenderer),
      PluginManager,
      createLayoutDescriptions,
      RenderEngine,
      TavlaLayouts,
    };
    return { 'tavla-model': model, 'tavla-render': render };
  });
}
