import '../base/own-mobx';
import { injectStyle } from './display/index';

// Tests of the stores have no page.
if (globalThis.document) injectStyle();

/** The shared whiteboard. See `TavlaWebSdk`. */
export { autorun, reaction } from 'mobx';
export { createPPTTask, PPTKind, PPTTaskStatus, PPTTaskStep } from './conversion/index';
export { AnimationMode } from './display/engine/camera/camera-state';
export {
  CNode,
  contentModeAspectFill,
  contentModeAspectFillScale,
  contentModeAspectFit,
  contentModeAspectFitScale,
  contentModeAspectFitSpace,
  contentModeScale,
  CursorNames,
  iconURL,
  injectCustomStyle,
} from './display/index';
export { RenderEngine } from './display/render/registry/engine-kind';
export { ScreenType } from './display/render/style/screen-type';
export { ViewVisionMode } from './display/render/views/view-options';
export { audioPlugin2, videoPlugin2 } from './players/index';
export { previewPPT } from './ppt/preview/index';
export { DeviceType } from './primitives/device-type';
export { AdminObserverId, EventPhase, EventScope, PilvoVersion } from './sync/engine/index';
export { LoggerReportMode } from './sync/engine/logging/factories';
export { ApplianceNames, ShapeType } from './sync/model/appliances/appliance-names';
export { ViewMode } from './sync/model/members/view-state';
export { DisplayerConsumer, PlayerConsumer, RoomConsumer } from './sync/room/displayer/consumers';
export { ScenePathType } from './sync/room/displayer/scenes';
export { DefaultHotKeys, KeyboardKind } from './sync/room/hot-keys';
export { AsyncModuleLoadMode, setAsyncModuleLoadMode } from './sync/room/library-node';
export { isPlayer } from './sync/room/player/is-player';
export type { PlayerImplement } from './sync/room/player/player';
export { ObserverMode, PlayerPhase } from './sync/room/player/player-state';
export { InvisiblePlugin } from './sync/room/plugins/invisible-plugin';
export { createPlugins } from './sync/room/plugins/plugins';
export { isRoom, RoomImplement } from './sync/room/room';
export { RoomErrorLevel } from './sync/room/room-options';
export { RoomPhase } from './sync/room/room-phase';
export { preloadRegions, TavlaVersion, TavlaWebSdk } from './sync/room/tavla-web-sdk';
