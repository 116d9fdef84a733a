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
import { createDynamicPpt, type DynamicPptOptions } from '../../ppt/bridge/index';
import type { LibraryNode } from '../engine/index';
import * as TavlaModel from '../model/index';

const TavlaRender = {
  TavlaModel,
  screenshot,
  BezierCurvePainter,
  WhiteboardRender,
  EnginesHub,
  // A class without slides never loads their renderer.
  createDynamicPpt: (options: DynamicPptOptions) =>
    createDynamicPpt(options, () => import('../../ppt/index')),
  PluginManager,
  createLayoutDescriptions,
  RenderEngine,
  TavlaLayouts,
};

/** What a displayer finds in its library node: the model, and the half that draws it. */
export interface DrawingModules {
  TavlaModel: typeof TavlaModel;
  TavlaRender: typeof TavlaRender;
}

const { root, descriptor } = TavlaModel.default;

/** The drawing model and its renderers, which are fetched apart from the rest of the package. */
export const drawingNode: LibraryNode<DrawingModules> = {
  libraryClass: root,
  modules: { TavlaModel, TavlaRender },
  appVersion: descriptor.version,
};
