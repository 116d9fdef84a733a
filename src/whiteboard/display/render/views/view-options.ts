import type { ComponentType, ReactNode } from 'react';
import type { LogWriter, Size } from '../../../primitives';
import type { ApplianceManager } from '../../../sync/model/index';
import type {
  CameraBound,
  CameraMove,
  RectangleMove,
  Rurorozir,
  ViewScreenContext,
} from '../../engine/index';
import type { CursorAdapter } from '../cursors/cursor-adapter';
import type { PluginManager } from '../editing/plugin';
import type { FloatBarClass } from '../float-bar/float-bar-definition';
import type { TextareaHubImplement } from '../float-bar/textarea-hub';
import type { RenderEngine } from '../registry/engine-kind';
import type { EnginesHub } from '../registry/engines-hub';
import type { BezierCurvePainter } from '../shapes/curve-painter';
import type { ScreenType } from '../style/screen-type';
import type { SlideDrawer } from './screen-context';

/** What a view follows, and whether its user draws in it. */
export enum ViewVisionMode {
  Writable = 0,
  FollowSceneAndCamera = 1,
  FollowScene = 2,
  Freedom = 3,
}

/** State of a view; every key may be missing. */
export interface ViewStateOptions {
  divElement?: HTMLElement | null;
  cameraBound?: CameraBound;
  cameraMoving?: { camera: CameraMove } | { toContaint: RectangleMove };
  disableCameraTransform?: boolean;
  handToolActive?: boolean;
  handToolKey?: string;
}

/** A component that the application draws around the board. */
export type WrappedComponent = ComponentType<{ children?: ReactNode }>;

/** What a displayer hands its views once the model is there. */
export interface ViewsContext {
  appVersion: string;
  applianceManager: ApplianceManager;
  pluginManager: PluginManager;
  /** None without converted slides. */
  dynamicPpt: SlideDrawer | null;
  /** The one that the room's pencil feeds. */
  bezierCurvePainter: BezierCurvePainter | null;
  engines: EnginesHub;
}

/** A displayer's fixed settings for its views. */
export interface ViewsParams {
  rurorozir: Rurorozir;
  logger: LogWriter;
  renderEngine: RenderEngine;
  screenType: ScreenType;
  autoResize: boolean;
  cameraBound: CameraBound;
  /** True for players: their screens take no input at first. */
  disableOperations: boolean;
  /** True for rooms. */
  willHideSelfCursor: boolean;
  wrappedComponents: readonly WrappedComponent[];
  fontFamily?: string;
  handToolKey?: string;
  cursorAdapter?: CursorAdapter;
  floatBarClass?: FloatBarClass;
  textareaHub?: TextareaHubImplement;
  urlInterrupter(url: string): string;
  /** True keeps the event from the board. */
  eventInterrupter?(event: Event): boolean;
  onTextareaUpdate?: ViewScreenContext['updateTextarea'];
  onCatchErrorWhenRender?(error: Error): void;
  onScreenSizeUpdated?(size: Size): void;
}
