import { memo, type CSSProperties } from 'react';
import type { CameraStateRecord, ViewScreenContext } from '../../../contract';
import type { Margin } from '../geometry';
import { RenderErrorBoundary } from '../screen/render-error-boundary';
import type { ScreenImplement } from '../screen/screen';
import { marginOnScreen } from '../screen/visions';
import type { ComponentImplement } from '../tree/component';
import type { DefinitionNode } from './html-engine';
import type { Item, LayerProps } from './layer-state';
import { PreviewPicture, showsAsPicture } from './preview-picture';

interface NodeProps {
  component: ComponentImplement;
  node: DefinitionNode;
  screen: ScreenImplement;
  context: ViewScreenContext;
  /** In scene units. */
  originX: number;
  originY: number;
  width: number;
  height: number;
  sceneMargin: Margin;
  parallaxMargin: Margin;
  payload: object;
  orderIndex: number | undefined;
  /** Layer pixels for a scene unit. */
  scale: number;
}

/** While the board is only moved all of these stay the same: the layer moves and no element is drawn again. */
const Node = memo(function Node({ component, node, screen, context, payload, scale, ...place }: NodeProps) {
  const Renderer = showsAsPicture(screen, component) ? PreviewPicture : node.render;
  const margin = marginOnScreen(component, scale);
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
        {...{ component, screen, context, payload, margin, size, scale }}
        id={component.id}
        origin={{ x: place.originX, y: place.originY }}
        cnode={{ id: component.id, style }}
      />
    </RenderErrorBoundary>
  );
});

const FILLING: CSSProperties = { position: 'absolute', left: 0, top: 0 };

function transformOf({ engine, camera, screenSize }: LayerProps): string {
  const { centerX, centerY, scale } = camera;
  const x = screenSize.width / 2 - centerX * scale;
  const y = screenSize.height / 2 - centerY * scale;
  return `translate(${x}px, ${y}px)${engine.fixedSize ? ` scale(${scale})` : ''}`;
}

const nodeOf = ({ component, node }: Item, { screen, context }: LayerProps, scale: number) => {
  const { id, originX, originY, width, height, sceneMargin, parallaxMargin, payload, orderIndex } = component;
  const place = { originX, originY, width, height, sceneMargin, parallaxMargin, payload, orderIndex };
  return <Node key={id} {...{ component, node, screen, context, scale }} {...place} />;
};

/** Page elements in one layer, which the camera moves as a whole. */
export function HtmlLayer(props: LayerProps) {
  const { engine, camera, items } = props;
  const scale = (component: ComponentImplement, { scale: zoom }: CameraStateRecord) =>
    engine.fixedSize || component.absoluteCoordinates ? 1 : zoom;
  const draw = (isAbsolute: boolean) =>
    items
      .filter(({ component }) => component.absoluteCoordinates === isAbsolute)
      .map((item) => nodeOf(item, props, scale(item.component, camera)));
  return (
    <div className={engine.className} style={{ ...engine.style, ...FILLING, zIndex: engine.orderIndex }}>
      <div style={{ ...FILLING, transform: transformOf(props), transformOrigin: '0 0' }}>{draw(false)}</div>
      {draw(true)}
    </div>
  );
}
