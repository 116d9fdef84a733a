/*
 * Draws the components in view as absolutely placed page elements. HtmlLayer first sets aside the
 * kinds that are numerous enough to be drawn as a crowd; nodeOf turns each remaining item into a
 * memoised Node. Components in scene coordinates and crowds sit in an inner element that carries
 * the camera's transform, while those with absolute coordinates sit beside it and stay put when
 * the camera moves.
 */
import { memo, type CSSProperties } from 'react';
import type { CameraStateRecord } from '../camera/camera-state';
import type { Margin } from '../geometry';
import { RenderErrorBoundary } from '../screen/render-error-boundary';
import type { ScreenImplement } from '../screen/screen';
import type { ViewScreenContext } from '../screen/screen-context';
import { marginOnScreen } from '../screen/visions';
import type { ComponentImplement } from '../tree/component';
import type { DefinitionNode, HTMLRenderEngineImplement } from './html-engine';
import type { Item, LayerProps } from './layer-state';
import { PreviewPicture, showsAsPicture } from './preview-picture';

interface NodeProps {
  component: ComponentImplement;
  node: DefinitionNode;
  screen: ScreenImplement;
  engine: HTMLRenderEngineImplement;
  context: ViewScreenContext;
  /** In scene units. */
  originX: number;
  originY: number;
  width: number;
  height: number;
  /**
   * Node reads neither margin from its props. They are passed so that memo sees a new margin
   * object and draws the element again.
   */
  sceneMargin: Margin;
  parallaxMargin: Margin;
  payload: object;
  orderIndex: number | undefined;
  /** Layer pixels for a scene unit. */
  scale: number;
}

/** While the board is only moved all of these stay the same: the layer moves and no element is drawn again. */
const Node = memo(function Node({
  component,
  node,
  screen,
  engine,
  context,
  payload,
  scale,
  ...place
}: NodeProps) {
  const Renderer = showsAsPicture(screen, component) ? PreviewPicture : node.render;
  const margin = marginOnScreen(component, scale);
  // The margin enlarges the box and moves its corner out by as much, so the content stays in
  // place. At scale 2, originX 50 and width 100 with margins of 4 give left 96 and width 208.
  const size = {
    width: place.width * scale + margin.left + margin.right,
    height: place.height * scale + margin.top + margin.bottom,
  };
  const style: CSSProperties = {
    position: 'absolute',
    left: place.originX * scale - margin.left,
    top: place.originY * scale - margin.top,
    ...size,
    zIndex: place.orderIndex,
  };
  return (
    <RenderErrorBoundary screen={screen}>
      <Renderer
        {...{ component, screen, engine, context, payload, margin, size, scale }}
        id={component.id}
        zIndex={place.orderIndex}
        origin={{ x: place.originX, y: place.originY }}
        cnode={{ id: component.id, style }}
      />
    </RenderErrorBoundary>
  );
});

const FILLING: CSSProperties = { position: 'absolute', left: 0, top: 0 };

/**
 * Puts the camera's centre in the middle of the screen. With a width of 800, centerX 100 and scale
 * 2, x is 200; the scene point 100 lies at layer pixel 200 and so at 400 on screen. The scaling
 * stands after the translation, which therefore remains in screen pixels.
 */
function transformOf({ engine, camera, screenSize }: LayerProps): string {
  const { centerX, centerY, scale } = camera;
  const x = screenSize.width / 2 - centerX * scale;
  const y = screenSize.height / 2 - centerY * scale;
  return `translate(${x}px, ${y}px)${engine.fixedSize ? ` scale(${scale})` : ''}`;
}

const nodeOf = ({ component, node }: Item, { screen, engine, context }: LayerProps, scale: number) => {
  // The values are copied into props of their own because memo compares shallowly: a change within
  // the same component object would go unnoticed.
  const { id, originX, originY, width, height, sceneMargin, parallaxMargin, payload, orderIndex } = component;
  const place = { originX, originY, width, height, sceneMargin, parallaxMargin, payload, orderIndex };
  return <Node key={id} {...{ component, node, screen, engine, context, scale }} {...place} />;
};

/** The kinds of which too many are in view for an element each. */
function crowdsOf(items: readonly Item[]): Map<DefinitionNode, ComponentImplement[]> {
  const kinds = new Map<DefinitionNode, ComponentImplement[]>();
  for (const { node, component } of items)
    if (kinds.has(node)) kinds.get(node)!.push(component);
    else if (node.crowd) kinds.set(node, [component]);
  // The limit itself still counts as few: with above at 50, 50 components get an element each and
  // 51 become a crowd. Kinds without a crowd never enter the map, hence the assertion.
  return new Map([...kinds].filter(([{ crowd }, { length }]) => length > crowd!.above));
}

/** Page elements in one layer, which the camera moves as a whole. */
export function HtmlLayer(props: LayerProps) {
  const { engine, camera, items, context } = props;
  const crowds = crowdsOf(items);
  // At 1 the browser does any zooming through the layer's transform, and the scale prop stays the
  // same while the camera zooms.
  const scale = (component: ComponentImplement, { scale: zoom }: CameraStateRecord) =>
    engine.fixedSize || component.absoluteCoordinates ? 1 : zoom;
  const draw = (isAbsolute: boolean) =>
    items
      .filter(({ component, node }) => component.absoluteCoordinates === isAbsolute && !crowds.has(node))
      .map((item) => nodeOf(item, props, scale(item.component, camera)));
  const drawCrowd = ([{ crowd }, components]: [DefinitionNode, ComponentImplement[]]) => {
    // A crowd has one definition, so its first component supplies the key and the scale for all.
    const [Renderer, first] = [crowd!.render, components[0]!];
    return <Renderer key={first.definition.id} {...{ components, context }} scale={scale(first, camera)} />;
  };
  return (
    <div className={engine.className} style={{ ...engine.style, ...FILLING, zIndex: engine.orderIndex }}>
      <div style={{ ...FILLING, transform: transformOf(props), transformOrigin: '0 0' }}>
        {draw(false)}
        {[...crowds].map(drawCrowd)}
      </div>
      {draw(true)}
    </div>
  );
}
