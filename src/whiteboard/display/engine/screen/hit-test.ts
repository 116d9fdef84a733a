import { isComponentLeaf, type ComponentImplement } from '../tree/component';
import type { HitTest } from '../tree/component-definition';
import type { ScreenImplement } from './screen';
import { marginOnScene } from './visions';

/** Margins count only where they are larger than the reach of the pointer. */
function isInReach(
  component: ComponentImplement,
  x: number,
  y: number,
  scale: number,
  reach: number,
): boolean {
  const { originX, originY, width, height } = component;
  const { left, top, right, bottom } = marginOnScene(component, scale);
  return (
    x >= originX - Math.max(left, reach) &&
    x <= originX + width + Math.max(right, reach) &&
    y >= originY - Math.max(top, reach) &&
    y <= originY + height + Math.max(bottom, reach)
  );
}

const failed = new WeakSet<ComponentImplement>();

/** A component whose test fails can't be hit; those around it still can. */
function passes(test: HitTest, ...args: Parameters<HitTest>): boolean {
  const [screen, component] = args;
  try {
    return test(...args);
  } catch (error) {
    if (!failed.has(component)) screen.catchRenderError(error);
    failed.add(component);
    return false;
  }
}

/** Whether a scene point hits a component; the margin is in scene units. */
export function isHitComponent(
  screen: ScreenImplement,
  component: ComponentImplement,
  x: number,
  y: number,
  hitMargin: number,
): boolean {
  const { hitTest: test } = component.definition;
  return (
    test !== false &&
    isInReach(component, x, y, screen.camera.scale, hitMargin) &&
    passes(test, screen, component, x, y, hitMargin)
  );
}

/** What lies within `radius` pixels of a screen point, topmost first. */
export function hitTest(screen: ScreenImplement, x: number, y: number, radius: number): ComponentImplement[] {
  const point = screen.convertPointToScene(x, y);
  const reach = radius / screen.camera.scale;
  const hits: ComponentImplement[] = [];
  screen.scene.tree.forEachLeaf((leaf) => {
    if (isComponentLeaf(leaf) && isHitComponent(screen, leaf.value, point.x, point.y, reach))
      hits.push(leaf.value);
  });
  return hits.toReversed();
}
