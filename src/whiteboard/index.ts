import '../base/own-mobx';
import { injectStyle } from './display/index';

// Tests of the stores have no page.
if (globalThis.document) injectStyle();

/** The shared whiteboard. See `TavlaWebSdk`. */
export { autorun, reaction } from 'mobx';
export {
  AnimationMode,
  ApplianceNames,
  DeviceType,
  LoggerReportMode,
  ObserverMode,
  PlayerPhase,
  RenderEngine,
  RoomErrorLevel,
  RoomPhase,
  ScenePathType,
  ScreenType,
  ShapeType,
  ViewMode,
  ViewVisionMode,
} from './contract';
export { createPPTTask, PPTKind, PPTTaskStatus, PPTTaskStep } from './conversion/index';
export {
  CNode,
  contentModeAspectFill,
  contentModeAspectFillScale,
  contentModeAspectFit,
  contentModeAspectFitScale,
  contentModeAspectFitSpace,
  contentModeScale,
  CursorNames,
  injectCustomStyle,
} from './display/index';
export { audioPlugin2, videoPlugin2 } from './players/index';
export { previewPPT } from './ppt/preview/index';
export { AdminObserverId, EventPhase, EventScope, PilvoVersion } from './sync/engine/index';
export { DisplayerConsumer, PlayerConsumer, RoomConsumer } from './sync/room/displayer/consumers';
export { DefaultHotKeys, KeyboardKind } from './sync/room/hot-keys';
export { AsyncModuleLoadMode, setAsyncModuleLoadMode } from './sync/room/library-node';
export { isPlayer } from './sync/room/player/is-player';
export type { PlayerImplement } from './sync/room/player/player';
export { InvisiblePlugin } from './sync/room/plugins/invisible-plugin';
export { createPlugins } from './sync/room/plugins/plugins';
export { isRoom, RoomImplement } from './sync/room/room';
export { preloadRegions, TavlaVersion, TavlaWebSdk } from './sync/room/tavla-web-sdk';
