/**
 * The display engine: an unbounded scene of components, drawn by stacked render engines and looked at
 * through the cameras of its screens. It knows nothing of what the components show.
 *
 *     new Rurorozir(deviceType).createScene(logger)   scene tree (tree/)
 *       .createScreen({ engines, … })                 one camera, one page element (screen/, camera/)
 *       .eventProxy -> CameramanImplement             input: camera moves or events to pass on (input/)
 *     engines: canvas/ for many shapes, html/ for page elements and SVG
 */
export { AnimationPriority } from '../../sync/engine/animation-frames';
export { isCameraBorderEquals } from './camera/camera-border';
export {
  CameraBoundState,
  contentModeAspectFill,
  contentModeAspectFillScale,
  contentModeAspectFit,
  contentModeAspectFitScale,
  contentModeAspectFitSpace,
  contentModeScale,
  standardizeCameraBound,
  type CameraBound,
} from './camera/camera-bound-state';
export {
  AnimationMode,
  RectangleAdapterMode,
  type CameraMove,
  type CameraStateRecord,
  type RectangleMove,
} from './camera/camera-state';
export { CameraView } from './camera/camera-view';
export { createCanvasRenderEngine, isCanvasRenderEngine } from './canvas/canvas-engine';
export type { Context2D } from './canvas/canvas-pool';
export type { CanvasLeafRenderer, CanvasRendererClass } from './canvas/canvas-renderer';
export { CanvasRenderMode } from './canvas/render-mode';
export { CNode } from './html/cnode';
export {
  creatHTMLRenderEngine,
  isHTMLRenderEngine,
  type HtmlRenderer,
  type HtmlRendererProps,
} from './html/html-engine';
export { CameramanImplement, CameraTransformation } from './input/cameraman';
export type { EngineEvent } from './input/engine-event';
export { RurorozirEventKind, type RurorozirEvent } from './input/rurorozir-event';
export { RenderLayoutMode, type AbstractRenderEngine } from './render-engine';
export { Rurorozir } from './rurorozir';
export type { ScreenImplement } from './screen/screen';
export type { ViewScreenContext } from './screen/screen-context';
export { ComponentImplement } from './tree/component';
export { createComponentDefinition, type ComponentDefinitionImplement } from './tree/component-definition';
export type { LegacyLayoutNode, SceneImplement } from './tree/scene';
