import { v4 as uuid } from 'uuid';
import type { Rectangle } from '../../../primitives';
import { AnimationPriority } from '../../../sync/engine/animation-frames';
import { AnimationMode } from '../camera/camera-state';
import { isSameMargin, standardizeMargin, type Margin, type MarginOption } from '../geometry';
import { Spring } from '../spring';
import type { ComponentDefinitionImplement } from './component-definition';
import { TreeLeafNode } from './proto-tree';

export enum ComponentKind {
  Group,
  Component,
}

/** What a screen must look at again. */
export enum ComponentUpdaterBehavior {
  /** Its place or its margins: it may have come into view. */
  AppearUpdated,
  /** Its content. */
  PropertiesUpdated,
  /** Only whether there is something to see of it. */
  VisibilityUpdated,
}

export interface ComponentReporter {
  update(component: ComponentImplement, behavior: ComponentUpdaterBehavior): void;
}

export interface ComponentDescriptor extends Partial<Rectangle> {
  id?: string;
  definition: ComponentDefinitionImplement;
  payload: object;
  /** A picture that stands for it in previews. */
  previewURL?: string | undefined;
  /** In scene units; grows with the zoom. */
  sceneMargin?: MarginOption;
  /** In screen pixels at any zoom. */
  parallaxMargin?: MarginOption;
  disableVisionTrim?: boolean;
  /** Placed on the screen and not in the scene. */
  absoluteCoordinates?: boolean;
  orderIndex?: number | undefined;
}

const numberOr0 = (value: number | undefined): number => (Number.isFinite(value) ? value! : 0);

type Listener = (node: AbstractComponentNode) => void;

/** Something with a place in the scene. */
export abstract class AbstractComponentNode {
  readonly id: string;
  readonly disableVisionTrim: boolean;
  readonly absoluteCoordinates: boolean;
  orderIndex: number | undefined;
  parallaxMargin: Margin;
  sceneMargin: Margin;
  private target: readonly number[];
  /** Only a node that glides needs one. */
  private spring: Spring | undefined;
  /** Few of a page's thousands of nodes ever get a listener. */
  private removedListeners: Set<Listener> | undefined;
  private rectangleListeners: Set<Listener> | undefined;

  constructor(descriptor: ComponentDescriptor) {
    this.id = descriptor.id ?? uuid().replaceAll('-', '');
    this.disableVisionTrim = descriptor.disableVisionTrim ?? false;
    this.absoluteCoordinates = descriptor.absoluteCoordinates ?? false;
    this.orderIndex = descriptor.orderIndex;
    this.parallaxMargin = standardizeMargin(descriptor.parallaxMargin);
    this.sceneMargin = standardizeMargin(descriptor.sceneMargin);
    const { originX, originY, width, height } = descriptor;
    this.target = [originX, originY, width, height].map(numberOr0);
  }

  protected abstract reportMoved(): void;

  get originX(): number {
    return this.point[0]!;
  }
  get originY(): number {
    return this.point[1]!;
  }
  get width(): number {
    return this.point[2]!;
  }
  get height(): number {
    return this.point[3]!;
  }

  moveTo(x: number, y: number, mode?: AnimationMode): void {
    this.setRectangle(x, y, this.target[2]!, this.target[3]!, mode);
  }

  resize(width: number, height: number, mode?: AnimationMode): void {
    this.setRectangle(this.target[0]!, this.target[1]!, width, height, mode);
  }

  setRectangle(x: number, y: number, width: number, height: number, mode = AnimationMode.Immediately): void {
    const target = [x, y, width, height];
    if (target.every((value, i) => value === this.target[i])) return;
    const from = this.point;
    this.target = target;
    if (mode === AnimationMode.Continuous) return this.glide(from);
    this.spring?.stop();
    this.spring = undefined;
    this.reportMoved();
  }

  setParallaxMargin(margin: MarginOption): void {
    const next = standardizeMargin(margin);
    if (isSameMargin(next, this.parallaxMargin)) return;
    this.parallaxMargin = next;
    this.reportMoved();
  }

  setSceneMargin(margin: MarginOption): void {
    const next = standardizeMargin(margin);
    if (isSameMargin(next, this.sceneMargin)) return;
    this.sceneMargin = next;
    this.reportMoved();
  }

  addRemovedListener(listener: Listener): void {
    (this.removedListeners ??= new Set()).add(listener);
  }
  removeRemovedListener(listener: Listener): void {
    this.removedListeners?.delete(listener);
  }
  addRectangleUpdatedListener(listener: Listener): void {
    (this.rectangleListeners ??= new Set()).add(listener);
  }
  removeRectangleUpdatedListener(listener: Listener): void {
    this.rectangleListeners?.delete(listener);
  }

  /** To be called by its group. */
  fireRemoved(): void {
    this.spring?.stop();
    for (const listener of this.removedListeners ?? []) listener(this);
  }

  private get point(): readonly number[] {
    return this.spring?.point ?? this.target;
  }

  private glide(from: readonly number[]): void {
    this.spring ??= new Spring(AnimationPriority.ComponentMoving, from, () => this.reportFrame());
    this.spring.moveTo(this.target);
  }

  private reportFrame(): void {
    this.reportMoved();
    for (const listener of this.rectangleListeners ?? []) listener(this);
  }
}

/** A model object on a scene. */
export class ComponentImplement extends AbstractComponentNode {
  readonly kind = ComponentKind.Component;
  readonly definition: ComponentDefinitionImplement;
  readonly treeNode: TreeLeafNode<ComponentImplement>;
  readonly previewURL: string | undefined;
  private _payload: object;

  constructor(
    descriptor: ComponentDescriptor,
    private readonly reporter: ComponentReporter,
  ) {
    super(descriptor);
    this.definition = descriptor.definition;
    this.previewURL = descriptor.previewURL;
    this._payload = descriptor.payload;
    this.treeNode = new TreeLeafNode(this.id, this);
  }

  get payload(): object {
    return this._payload;
  }
  set payload(payload: object) {
    this._payload = payload;
    this.reportChanged();
  }

  /** Whether an engine has something to show of it: one of a screen's, or any. */
  isVisible(engines?: ReadonlySet<object>): boolean {
    return this.definition.isVisible(this, engines);
  }

  /** Its content is to be drawn again. */
  reportChanged(): void {
    this.reporter.update(this, ComponentUpdaterBehavior.PropertiesUpdated);
  }

  /** An engine has begun or ended to show something of it. */
  reportVisibility(): void {
    this.reporter.update(this, ComponentUpdaterBehavior.VisibilityUpdated);
  }

  protected override reportMoved(): void {
    this.reporter.update(this, ComponentUpdaterBehavior.AppearUpdated);
  }
}

export const isComponentLeaf = (leaf: TreeLeafNode): leaf is TreeLeafNode<ComponentImplement> =>
  leaf.value instanceof ComponentImplement;
