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
export { ApplianceComponent } from './components/appliance-component';
export { BackgroundImage } from './components/background-image';
export { BezierCurveShape, type BezierCurveDisplayer } from './components/bezier-curve-shape';
export { CurveShape } from './components/curve-shape';
export { Editable } from './components/editable';
export { EllipseShape } from './components/ellipse-shape';
export { ImageShape } from './components/image-shape';
export { PluginComponent } from './components/plugin-component';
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
export { PluginManager } from './plugins/plugin-manager';
export { SceneManager } from './scenes/scene-manager';
export { EditorRectangleSpace, type OperationPoint } from './selection/editor-rectangle-space';
export { SelectedGroupRectangleSpace } from './selection/selected-group-rectangle-space';
export { BelongsTo } from './undo/belongs-to';
export { ExecutorHub } from './undo/executor-hub';

/** The library of the root class. */
export default createLibrary(ApplianceManager, {
  identifier: 'com.chalkon.whiteboard',
  version: '2.6.2',
  pilvo: PilvoVersion,
  ...formatOf(classes),
  classes,
});
