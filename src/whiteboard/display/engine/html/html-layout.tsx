/*
 * Keeps the state of one screen's layer outside React and feeds it to the component from
 * getRender. Each frame that brings a change goes through update, which collects the items in view
 * again, replaces the state and notifies the subscribers. Event lookups use the same items, so
 * they match the latest state.
 */
import { useSyncExternalStore, type ComponentType } from 'react';
import type { RenderFrame, RenderLayout, RenderLayoutOptions } from '../render-engine';
import type { ComponentImplement } from '../tree/component';
import type { HTMLRenderEngineImplement } from './html-engine';
import { HtmlLayer } from './html-layer';
import type { Item, LayerState } from './layer-state';
import { SvgLayer } from './svg-layer';

/** One screen's layer of page elements. */
export class HTMLRenderLayout implements RenderLayout {
  readonly key: string;
  private readonly subscribers = new Set<() => void>();
  /**
   * Replaced as a whole and never changed in place: useSyncExternalStore compares snapshots by
   * identity and would miss a change within the object.
   */
  private state: LayerState;

  constructor(
    private readonly engine: HTMLRenderEngineImplement,
    private readonly options: RenderLayoutOptions,
  ) {
    this.key = engine.id;
    const { initCamera: camera, initSize: screenSize, screen } = options;
    this.state = { camera, screenSize, context: screen.context, items: this.collectItems() };
  }

  update({ camera, screenSize, context, diff, updateSet, moveSet, isViewChanged }: RenderFrame): void {
    const hasChanges = isViewChanged || updateSet.size > 0 || moveSet.size > 0 || !diff.isEmpty;
    if (!camera && !screenSize && !context && !hasChanges) return;
    // The former items are needed for a layer that has just become empty: it must be drawn once
    // more to remove its last elements.
    const { items: before } = this.state;
    const items = this.collectItems();
    this.state = {
      camera: camera ?? this.state.camera,
      screenSize: screenSize ?? this.state.screenSize,
      context: context ?? this.state.context,
      items,
    };
    // Most layers are empty most of the time.
    if (items.length || before.length) for (const notify of this.subscribers) notify();
  }

  getRender(): ComponentType {
    // Created once per getRender call, outside the component, because React subscribes anew
    // whenever it is given another function.
    const subscribe = (notify: () => void) => {
      this.subscribers.add(notify);
      return () => void this.subscribers.delete(notify);
    };
    const Layer = this.engine.isSVG ? SvgLayer : HtmlLayer;
    // Each getRender call yields a new component type, and React would mount the layer afresh if
    // it were swapped in.
    return () => (
      <Layer
        engine={this.engine}
        screen={this.options.screen}
        {...useSyncExternalStore(subscribe, () => this.state)}
      />
    );
  }

  willInterruptEvent(component: ComponentImplement, event: Event): boolean {
    const node = this.engine.getDefinitionNode(component.definition);
    return node?.willInterruptEvent(this.options.screen, component, event) ?? false;
  }

  findComponentWithTarget(target: Element): ComponentImplement | undefined {
    // The search starts at the target itself and goes outwards, so the innermost marked element
    // decides. Without one, id is undefined and no component is found.
    const id = target.closest<HTMLElement>('[data-component]')?.dataset.component;
    return this.state.items.find(({ component }) => component.id === id)?.component;
  }

  dispose(): void {
    this.subscribers.clear();
  }

  private collectItems(): Item[] {
    const items: Item[] = [];
    this.options.visions.forEach(({ value: component }) => {
      const node = this.engine.getDefinitionNode(component.definition);
      if (node) items.push({ component, node });
    });
    // A component without an order index counts as Infinity and comes last. Two of them give NaN,
    // which becomes 0, so they keep the order in which they were visited.
    return this.engine.isSVG ? items.toSorted(byPaintOrder) : items;
  }
}

/** Parts of an SVG element cover each other in the order of the page; other elements have a z-index. */
const byPaintOrder = ({ component: a }: Item, { component: b }: Item): number =>
  (a.orderIndex ?? Infinity) - (b.orderIndex ?? Infinity) || 0;
