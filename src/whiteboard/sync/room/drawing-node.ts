import type { LibraryNode } from '../engine/index';
// The unit registers itself when it is evaluated, so its loader comes first.
import { exportsOfUnit } from './outside-modules';
import './drawing-unit';

const { 'tavla-model': TavlaModel, 'tavla-render': TavlaRender } = exportsOfUnit();
const { root, descriptor } = TavlaModel.default;

/** What a displayer finds in its library node: the model, and the half that draws it. */
export interface DrawingModules {
  TavlaModel: typeof TavlaModel;
  TavlaRender: typeof TavlaRender;
}

/** The drawing model and its renderers, which are fetched apart from the rest of the package. */
export const drawingNode: LibraryNode<DrawingModules> = {
  libraryClass: root,
  modules: { TavlaModel, TavlaRender },
  appVersion: descriptor.version,
};
