/*
 * Registers a unit of two halves, the drawing model and its renderers, as a side effect of being
 * imported. The halves are built when the registered function is called, since the renderer of
 * slides comes from its resolver.
 */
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
import { createDynamicPpt, type DynamicPptOptions, type PptRenderer } from '../../ppt/bridge/index';
import * as TavlaModel from '../model/index';
import { registerUnit } from '../model/loader/register-unit';

const createRender = (pptRenderer: PptRenderer) => ({
  TavlaModel,
  screenshot,
  BezierCurvePainter,
  WhiteboardRender,
  EnginesHub,
  // Binds the resolved renderer, so that callers pass options alone.
  createDynamicPpt: (options: DynamicPptOptions) => createDynamicPpt(options, pptRenderer),
  PluginManager,
  createLayoutDescriptions,
  RenderEngine,
  TavlaLayouts,
});

/** The drawing model, and the half that draws it. */
export interface DrawingUnit {
  'tavla-model': typeof TavlaModel;
  'tavla-render': ReturnType<typeof createRender>;
}

// The name "pennet-ppt" must be resolvable by the time this function runs.
registerUnit((resolve): DrawingUnit => ({
  'tavla-model': TavlaModel,
  'tavla-render': createRender(resolve('pennet-ppt') as PptRenderer),
}));
