/**
 * How the shared board is shown. A displayer makes one `Rurorozir` and one `ViewsHub`, and binds views to
 * page elements:
 *
 *     injectStyle();
 *     const engines = new EnginesHub(RenderEngine.Canvas);
 *     const hub = new ViewsHub(viewsParams, hubState, { appVersion, applianceManager, pluginManager, engines, … });
 *     const view = hub.createView({ divElement });
 *     view.mode = ViewVisionMode.Writable;
 *     hub.callbacks.on('onRurorozirEvent', (view, event) => …);
 *
 * engine/ knows scenes, screens, cameras and input, but no board; render/ draws the model's objects with it.
 */
export { inCircle } from '../sync/model/index';
export * from './engine/index';
export type { CursorAdapter } from './render/cursors/cursor-adapter';
export { CursorNames } from './render/cursors/cursor-names';
export { EraserRadiusCursor } from './render/cursors/eraser-radius-cursor';
export {
  PluginImplement,
  PluginManager,
  type Plugin,
  type PluginOperator,
  type PluginRegistry,
  type PluginRenderProps,
} from './render/editing/plugin';
export { createEditableComponent } from './render/editing/selection-highlight';
export { FloatBarDelegateContext, type FloatBarDelegate } from './render/float-bar/delegate';
export { FloatBar } from './render/float-bar/float-bar';
export { floatBarDefinition } from './render/float-bar/float-bar-definition';
export { standardizeFloatBarOptions, type FloatBarOptions } from './render/float-bar/options';
export { TextareaHubImplement } from './render/float-bar/textarea-hub';
export { iconURL, type IconName } from './render/icons';
export { mountIn } from './render/mount-in';
export { speaksChinese } from './render/page-language';
export { RenderEngine } from './render/registry/engine-kind';
export { EnginesHub, findDefinition } from './render/registry/engines-hub';
export { createLayoutDescriptions, register, TavlaLayouts } from './render/registry/register';
export { WhiteboardRender } from './render/registry/whiteboard-render';
export { BezierCurvePainter } from './render/shapes/curve-painter';
export { pentagramSvg, rhombusSvg, speechBalloonSvg, triangleSvg } from './render/shapes/shape-svg';
export { injectCustomStyle, injectStyle } from './render/style/inject';
export { basePixelWidth, type ScreenType } from './render/style/screen-type';
export { CallbacksImplement, type CallbackTable } from './render/views/callbacks';
export { screenshot } from './render/views/scene-picture';
export { StateOwner, StateProxy } from './render/views/state-owner';
export type { ViewImplement } from './render/views/view';
export {
  ViewVisionMode,
  type ViewsParams,
  type ViewStateOptions,
  type WrappedComponent,
} from './render/views/view-options';
export { ViewsImplement } from './render/views/views';
export { ViewsHub, type ViewsHubState } from './render/views/views-hub';
