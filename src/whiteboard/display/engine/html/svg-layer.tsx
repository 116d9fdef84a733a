/*
 * Draws the components in view as groups within one SVG element. The view box does all moving and
 * zooming, so each SvgNode works in plain scene units. Elements are painted in the order of the
 * items, which must therefore arrive sorted.
 */
import { visionRectangleOf } from '../camera/camera';
import { RenderErrorBoundary } from '../screen/render-error-boundary';
import type { Item, LayerProps } from './layer-state';
import { PreviewPicture, showsAsPicture } from './preview-picture';

const NO_MARGIN = { left: 0, top: 0, right: 0, bottom: 0 };

/**
 * NaN and Infinity are not valid in a view box and would void the whole attribute.
 */
const numberOr0 = (value: number): number => (Number.isFinite(value) ? value : 0);

/** The scene's coordinates are drawn as they are: the camera is in the view box alone. */
function viewBoxOf({ camera, screenSize }: Pick<LayerProps, 'camera' | 'screenSize'>): string {
  const { originX, originY, width, height } = visionRectangleOf(camera, screenSize);
  return [originX, originY, width, height].map(numberOr0).join(' ');
}

/**
 * Scale is 1 and the margin zero since nothing here is measured in screen pixels. The transform is
 * more than a position: its presence makes CNode produce a group instead of a div, and
 * PreviewPicture an SVG image.
 */
function SvgNode({ item: { component, node }, props }: { item: Item; props: LayerProps }) {
  const { id, originX: x, originY: y, width, height, payload } = component;
  const Renderer = showsAsPicture(props.screen, component) ? PreviewPicture : node.render;
  return (
    <RenderErrorBoundary screen={props.screen}>
      <Renderer
        {...{ component, id, payload }}
        screen={props.screen}
        engine={props.engine}
        context={props.context}
        zIndex={component.orderIndex}
        size={{ width, height }}
        margin={NO_MARGIN}
        origin={{ x, y }}
        scale={1}
        cnode={{ id, transform: `translate(${x} ${y})` }}
      />
    </RenderErrorBoundary>
  );
}

export function SvgLayer(props: LayerProps) {
  const { engine, items } = props;
  return (
    <svg
      className={engine.className}
      fill="none"
      xmlns="http://www.w3.org/2000/svg"
      preserveAspectRatio="xMidYMid"
      viewBox={viewBoxOf(props)}
      style={{
        ...engine.style,
        width: '100%',
        height: '100%',
        position: 'absolute',
        overflow: 'hidden',
        zIndex: engine.orderIndex,
      }}
    >
      {items.map((item) => (
        <SvgNode key={item.component.id} item={item} props={props} />
      ))}
    </svg>
  );
}
