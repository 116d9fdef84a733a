/**
 * The display engine: an unbounded scene of components, drawn by stacked render engines and looked at
 * through the cameras of its screens. It knows nothing of what the components show.
 *
 *     new Rurorozir(deviceType).createScene(logger)   scene tree (tree/)
 *       .createScreen({ engines, … })                 one camera, one page element (screen/, camera/)
 *       .eventProxy -> CameramanImplement             input: camera moves or events to pass on (input/)
 *     engines: canvas/ for many shapes, html/ for page elements and SVG
 */
export { DeviceType } from '../../primitives';
export { AnimationPriority } from '../../sync/engine/animation-frames';
export { Delayer } from '../../sync/engine/timing';
export { isCameraBorderEquals } from './camera/camera-border';
export { CameraBorderTransformer } from './camera/camera-border-transformer';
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
  CameraTransformation,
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
export { HtmlPicture, SvgPicture } from './html/pictures';
export { CameramanImplement } from './input/cameraman';
export type { EngineEvent } from './input/engine-event';
export { RurorozirEventKind, type RurorozirEvent } from './input/rurorozir-event';
export { arrayPut, arrayRemove } from './lists';
export { RenderLayoutMode, type AbstractRenderEngine } from './render-engine';
export { Rurorozir } from './rurorozir';
export { ScreenImplement } from './screen/screen';
export type { ViewScreenContext } from './screen/screen-context';
export { ScreenUpdater } from './screen/screen-updater';
export { initVisions, iterateComponentsWithNode, iterateComponentsWithScene } from './screen/visions';
export {
  AbstractComponentNode,
  ComponentImplement,
  ComponentKind,
  ComponentUpdaterBehavior,
} from './tree/component';
export { ComponentDefinitionImplement, createComponentDefinition } from './tree/component-definition';
export { ComponentGroupImplement } from './tree/group';
export { isTreeGroupNode, isTreeLeafNode, ProtoTree, ProtoTreeDiff, sortComponents } from './tree/proto-tree';
export { SceneImplement, type LegacyLayoutNode } from './tree/scene';
export { ShadowList } from './tree/shadow-list';
