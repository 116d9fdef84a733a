/*
 * Runs once on import and signs in the renderers of the model classes and, for what can be hit,
 * their hit tests. Shapes that can be expressed as a Drawing go through one helper, which feeds
 * SVG, canvas and hit testing from the same function; images, texts, plugins and backgrounds are
 * signed in one by one. Classes that can be edited get a further renderer on the component engine.
 * For parameters the later call wins, so the order matters for VectorShape.
 */
import type { Synced } from '../../../sync/engine/index';
import {
  BackgroundImage,
  BezierCurveShape,
  CurveShape,
  EditorRectangleSpace,
  EllipseShape,
  ImageShape,
  PluginComponent,
  RectangleShape,
  SelectedGroupRectangleSpace,
  Shape,
  TextareaShape,
  VectorShape,
  type Editable,
} from '../../../sync/model/index';
import type { ComponentImplement } from '../../engine/index';
import type { HitTest } from '../../engine/tree/component-definition';
import { EditorRectangleSpaceComponent } from '../editing/editor-box';
import { SelectedGroupRectangleSpaceComponent } from '../editing/group-box';
import { hitPlugin, PluginRender } from '../editing/plugin';
import { createEditableComponent } from '../editing/selection-highlight';
import { TextareaShapeComponent } from '../editing/textarea';
import { BackgroundImageComponent } from '../shapes/background';
import { canvasRendererOf } from '../shapes/canvas-drawing';
import { drawBezierCurve, drawCurve } from '../shapes/curve';
import type { Drawing } from '../shapes/figure';
import { ImageCanvasRenderer, ImageSvg } from '../shapes/image';
import { drawEllipse, drawRectangle, drawShape } from '../shapes/outline';
import { hitShapesOf, isOnDrawing } from '../shapes/outline-hit';
import { ShapeSvg } from '../shapes/shape-svg';
import { svgRendererOf } from '../shapes/svg-drawing';
import { drawVector, isNearLine } from '../shapes/vector';
import { TrackedValue } from '../tracked-value';
import { register } from './register';

type ModelClass<Payload> = abstract new (...args: never[]) => Payload;

const {
  backgroundEngine,
  htmlGraphicsEngine,
  canvasGraphicsEngine,
  topGraphicsEngine,
  pluginEngine,
  componentEngine,
} = register;

/** A shape on both graphics engines, hit where it is drawn. */
function defineDrawing<Payload extends Editable>(
  modelClass: ModelClass<Payload>,
  draw: (payload: Payload) => Drawing,
  svgRenderer = svgRendererOf(draw),
): void {
  register.defineHtmlRender(htmlGraphicsEngine, modelClass)(svgRenderer);
  register.defineCanvas(canvasGraphicsEngine, modelClass)(canvasRendererOf(draw));
  register.defineComponent(modelClass, { name: modelClass.name, hitTest: hitTestOf(draw) });
}

/** A hover asks for the same shapes again and again: their outlines are kept until they change. */
function hitTestOf<Payload extends Editable>(draw: (payload: Payload) => Drawing): HitTest {
  // Keyed weakly, so that the map itself keeps no removed component in memory. The key is the
  // component and not the model, as a shape has a component of its own on each screen.
  const outlines = new WeakMap<ComponentImplement, TrackedValue<ReturnType<typeof hitShapesOf>>>();
  const create = (component: ComponentImplement) => {
    const outline = new TrackedValue(
      () => hitShapesOf(draw(component.payload as Payload)),
      () => {},
    );
    outlines.set(component, outline);
    component.addRemovedListener(() => outline.dispose());
    return outline;
  };
  return (_screen, component, x, y, hitMargin) => {
    // Comes first, so that no outline is made for a shape that can't be selected.
    if (!isSelectable(component.payload)) return false;
    const outline = outlines.get(component) ?? create(component);
    // Outlines are measured from the component's origin: the point 130, 60 on a shape at 100, 50
    // is tested as 30, 10.
    return isOnDrawing(outline.value, x - component.originX, y - component.originY, hitMargin);
  };
}

const isSelectable = (payload: object): boolean => (payload as Editable).selectable;

defineDrawing(CurveShape, drawCurve);
defineDrawing(BezierCurveShape, drawBezierCurve);
defineDrawing(RectangleShape, drawRectangle);
defineDrawing(EllipseShape, drawEllipse);
// The only one of these with an SVG renderer of its own; canvas and hit test still use drawShape.
defineDrawing(Shape, drawShape, ShapeSvg);
defineDrawing(VectorShape, drawVector);
// Replaces the parameters that defineDrawing has just set, so it must come after it. The renderers
// stay as they are.
register.defineComponent(VectorShape, {
  name: 'VectorShape',
  hitTest: (_screen, { payload }, x, y, hitMargin) => {
    // The larger margin wins: 8 and 3 give a reach of 8, 2 and 5 give 5.
    const line = payload as VectorShape;
    // A thin line could hardly be caught by its own width.
    const reach = Math.max(line.hitTestingBoxMargin, hitMargin);
    return line.selectable && isNearLine(line, { x: x - line.originX, y: y - line.originY }, reach);
  },
});

register.defineHtmlRender(htmlGraphicsEngine, ImageShape)(ImageSvg);
register.defineCanvas(canvasGraphicsEngine, ImageShape)(ImageCanvasRenderer);
register.defineComponent(ImageShape, {
  name: 'ImageShape',
  // Doesn't look at the point: a selectable image counts as hit unless the screen's context turns
  // image hits off.
  hitTest: ({ context }, { payload }) => !context.disalbeImageHit && isSelectable(payload),
});

register.defineHtmlRender(backgroundEngine, BackgroundImage)(BackgroundImageComponent);
register.defineComponent(BackgroundImage, { name: 'BackgroundImage', disableVisionTrim: true });

// Texts need no canvas renderer: the top graphics engine is an HTML one and belongs to screens of
// both kinds.
register.defineHtmlRender(topGraphicsEngine, TextareaShape)(TextareaShapeComponent);
register.defineComponent(TextareaShape, {
  name: 'TextareaShape',
  disableVisionTrim: true,
  hitTest: (_screen, { payload }) => isSelectable(payload),
});

register.defineHtmlRender(pluginEngine, PluginComponent)(PluginRender);
register.defineComponent(PluginComponent, {
  name: 'PluginComponent',
  disableVisionTrim: true,
  hitTest: hitPlugin,
});

/**
 * Each of these has a renderer on another engine already. The one added below shares its
 * definition, so one component is served on both layers.
 */
const EDITABLES: readonly ModelClass<Synced>[] = [
  CurveShape,
  BezierCurveShape,
  EllipseShape,
  RectangleShape,
  ImageShape,
  VectorShape,
  Shape,
  TextareaShape,
  PluginComponent,
];
for (const modelClass of EDITABLES)
  register.defineHtmlRender(componentEngine, modelClass)(createEditableComponent());

// These two have no parameters of their own, so their definitions take the names of the classes.
register.defineHtmlRender(componentEngine, EditorRectangleSpace)(EditorRectangleSpaceComponent);
register.defineHtmlRender(componentEngine, SelectedGroupRectangleSpace)(SelectedGroupRectangleSpaceComponent);
