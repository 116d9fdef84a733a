import type { ReactNode } from 'react';
import type { DeviceType, Size } from '../../../primitives';
import type { TextareaBox } from '../../../sync/model/index';
import type { CameraStateRecord } from '../../engine/camera/camera-state';
import type { PluginManager } from '../editing/plugin';
import type { FloatBarClass } from '../float-bar/float-bar-definition';
import type { TextareaHubImplement } from '../float-bar/textarea-hub';
import type { BezierCurvePainter } from '../shapes/curve-painter';

/** What all views of one displayer share. */
export interface CommonScreenContext {
  observerId: number;
  forcePPTLandscape: boolean;
  /** Spelled so wherever it is used. */
  disalbeImageHit: boolean;
  disableOthersSelectingBox: boolean;
}

/** All that the screens know of slides, which stand a layer above them (ppt/bridge). */
export interface SlideDrawer {
  /** Nothing when the text is no slide address. In a preview nothing moves or plays. */
  drawSlide(text: string, size: Size, isPreview: boolean): ReactNode;
}

declare module '../../engine/screen/screen-context' {
  /** What the board's renderers read. */
  interface ViewScreenContext extends CommonScreenContext {
    deviceType: DeviceType;
    /** None without converted slides. */
    dynamicPpt: SlideDrawer | null;
    pluginManager: PluginManager;
    bezierCurvePainter: BezierCurvePainter | null;
    fontFamily?: string;
    updateTextarea?(box: TextareaBox, identifier: string, hasText: boolean): void;
    /** The user's own way to another place. Whoever he leads comes along. */
    scrollTo?(place: Pick<CameraStateRecord, 'centerX' | 'centerY'>): void;
    updateCursorClass(name: string | null): void;
    floatBarClass?: FloatBarClass;
    textareaHub?: TextareaHubImplement;
  }
}
