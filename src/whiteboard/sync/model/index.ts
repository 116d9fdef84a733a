/**
 * The drawing model that all members of a room replicate: `TavlaModel` for whoever shows or changes it.
 *
 * `ApplianceManager` is the root; `components/` what stands on a scene, `appliances/` the members'
 * tools, `members/`, `scenes/`, `selection/`, `text/` and `undo/` their concerns, `schema/` the table
 * that names every class and member. The rules for model code stand in `engine/index.ts`.
 */
import { createLibrary, formatOf, PilvoVersion } from '../engine/index';
import { ApplianceManager } from './appliance-manager';
import { classes } from './schema/classes';

export { ApplianceManager };
export type { GlobalState } from './abstract-appliance-manager';
export type { ModelMouseEvent } from './appliances/gesture';
export { ApplianceComponent, type ComponentSnapshot } from './components/appliance-component';
export { BackgroundImage, type PptRecord } from './components/background-image';
export type { BezierCurveRecord } from './components/bezier-curve';
export { BezierCurveShape, type BezierCurveDisplayer } from './components/bezier-curve-shape';
export { CurveShape } from './components/curve-shape';
export { Editable } from './components/editable';
export { EllipseShape } from './components/ellipse-shape';
export { ImageShape, type ImageInformation } from './components/image-shape';
export { PluginComponent, type PluginDescription } from './components/plugin-component';
export { RectangleShape } from './components/rectangle-shape';
export { SceneNode } from './components/scene-node';
export { Shape } from './components/shape';
export type { StrokeState } from './components/stroke';
export { TextareaShape } from './components/textarea-shape';
export { VectorDirection, VectorKind, VectorShape } from './components/vector-shape';
export { ConvexPolygonTester } from './geometry/convex-polygon-tester';
export { EllipseTester } from './geometry/ellipse-tester';
export { PolylineTester } from './geometry/polyline-tester';
export { RectangleTesting, RectangleTestingResult } from './geometry/rectangle-testing';
export { VectorTester } from './geometry/vector-tester';
export { inCircle } from './geometry/vectors';
export type { MemberDisplayer } from './members/member-displayer';
export type { MemberInformation } from './members/member-record';
export type { MemberStateRecord, PencilOptionsRecord } from './members/member-state';
export type { ViewMode } from './members/view-state';
export { PluginManager, type PluginChange } from './plugins/plugin-manager';
export { SceneManager, type SceneDefinition } from './scenes/scene-manager';
export type { ScenePath } from './scenes/scene-path';
export { EditorRectangleSpace, type OperationPoint } from './selection/editor-rectangle-space';
export { SelectedGroupRectangleSpace } from './selection/selected-group-rectangle-space';
export type { TextareaBox, TextareaFormat, TextareaSize, TextareaSizeMap } from './text/textarea-records';
export { BelongsTo } from './undo/belongs-to';
export { ExecutorHub } from './undo/executor-hub';
export type { Commit } from './undo/steps';

/** The library of the root class. */
export default createLibrary(
  ApplianceManager,
  {
    identifier: 'com.chalkon.whiteboard',
    version: '2.6.2',
    pilvo: PilvoVersion,
    ...formatOf(classes),
    classes,
  },
  (board, operation) => (board as ApplianceManager).turnAhead(operation),
);
