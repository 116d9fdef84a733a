/*
 * Turns the selection box or the text being typed into by this screen's member into one scene
 * component that holds the float bar. `refreshSceneComponents` starts a watch, and each run of it
 * finds the target, describes it in screen pixels and adds, updates or removes the component. The
 * watch ends with the next call of that method or with `clean`, which also takes the bar away.
 */
import { autorun } from 'mobx';
import type { Rectangle } from '../../../primitives';
import * as tavlaModel from '../../../sync/model/index';
import type { ComponentImplement, ScreenImplement } from '../../engine/index';
import { floatBarDefinition, type FloatBarDescription } from './float-bar-definition';

const { EditorRectangleSpace, TextareaShape } = tavlaModel;

type Target = tavlaModel.EditorRectangleSpace | tavlaModel.TextareaShape;

/**
 * `describe` builds a new object on each run, so only a comparison by value tells whether
 * something changed. Components are compared by identity and order.
 */
const isSame = (a: FloatBarDescription, b: FloatBarDescription): boolean =>
  a.screenSize.width === b.screenSize.width &&
  a.screenSize.height === b.screenSize.height &&
  a.rectangle.originX === b.rectangle.originX &&
  a.rectangle.originY === b.rectangle.originY &&
  a.rectangle.width === b.rectangle.width &&
  a.rectangle.height === b.rectangle.height &&
  a.components.length === b.components.length &&
  a.components.every((component, i) => component === b.components[i]);

/** Keeps the float bar beside what this screen's member has selected or types into. */
export class FloatBarManager {
  /**
   * Set exactly while the bar is in the scene, which is how `show` chooses between adding and
   * updating.
   */
  private component: ComponentImplement | undefined;
  /**
   * Ends both subscriptions and clears itself, so a second `stop?.()` does nothing.
   */
  private stop: (() => void) | undefined;

  constructor(private readonly screen: ScreenImplement) {}

  /** Follows the first of these that belongs to the member, until the next call. */
  refreshSceneComponents(components: readonly object[]): void {
    // Without this the old watch would go on and show a target from the previous list. The bar
    // itself stays, and is reused if there is a target again.
    this.stop?.();
    if (!this.screen.context.floatBarClass) return this.clean();
    const refresh = () => this.show(this.findTarget(components));
    // `autorun` calls `refresh` at once, so the bar appears or goes before this method returns.
    const stopWatching = autorun(refresh);
    this.screen.addScreenUpdatedListener(refresh);
    this.stop = () => {
      stopWatching();
      this.screen.removeScreenUpdatedListener(refresh);
      this.stop = undefined;
    };
  }

  clean(): void {
    this.stop?.();
    this.remove();
  }

  private findTarget(components: readonly object[]): Target | undefined {
    const { observerId } = this.screen.context;
    return components.find(
      (component): component is Target =>
        (component instanceof EditorRectangleSpace && component.belongsToUserId === observerId) ||
        (component instanceof TextareaShape && component.editedBy === observerId),
    );
  }

  private show(target: Target | undefined): void {
    if (!target) return this.remove();
    const payload = this.describe(target);
    if (!this.component) this.component = this.add(target, payload);
    else if (!isSame(this.component.payload as FloatBarDescription, payload))
      this.component.payload = payload;
  }

  private add(target: Target, payload: FloatBarDescription): ComponentImplement {
    return this.screen.scene.addComponent({
      id: 'float-bar',
      definition: floatBarDefinition,
      payload,
      sceneMargin: target.hitTestingBoxMargin,
      absoluteCoordinates: true,
      originX: 0,
      originY: 0,
      ...payload.screenSize,
    });
  }

  private remove(): void {
    if (this.component) this.screen.scene.removeComponent(this.component);
    this.component = undefined;
  }

  private describe(target: Target): FloatBarDescription {
    const { width, height } = this.screen;
    // A text that is typed into has no selection box around it, so it is its own only component.
    const components = target instanceof EditorRectangleSpace ? target.includeComponents : [target];
    return Object.freeze({
      tavlaModel,
      rectangle: this.rectangleOnScreen(target),
      components: Object.freeze([...components]),
      margin: target.hitTestingBoxMargin,
      screenSize: Object.freeze({ width, height }),
    });
  }

  private rectangleOnScreen({
    originX,
    originY,
    width,
    height,
    hitTestingBoxMargin: margin,
  }: Target): Rectangle {
    // The margin is added before the conversion, so it scales with the board. With origin 100,
    // width 50 and margin 10 the edges are 90 and 160; if the screen shows two pixels per unit,
    // the bar is told a width of 140.
    const from = this.screen.convertPointToScreen(originX - margin, originY - margin);
    const to = this.screen.convertPointToScreen(originX + width + margin, originY + height + margin);
    return { originX: from.x, originY: from.y, width: to.x - from.x, height: to.y - from.y };
  }
}
