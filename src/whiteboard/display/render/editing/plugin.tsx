import { observer } from 'mobx-react-lite';
import { useEffect, useState, type ComponentType } from 'react';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { PluginComponent, PluginDescription } from '../../../sync/model/index';
import { CNode, RenderLayoutMode, type ComponentImplement, type HtmlRendererProps } from '../../engine/index';
import type { HitTest } from '../../engine/tree/component-definition';

/** How plugins change themselves; a displayer that only reads refuses. */
export interface PluginOperator {
  /** A change would be taken right now. */
  isWritable(): boolean;
  /** Ms on the clock that all members share. */
  now(): number;
  remove(identifier: string): boolean;
  update(identifier: string, description: PluginDescription): boolean;
}

export type PluginRenderProps = Pick<HtmlRendererProps, 'margin' | 'origin' | 'size' | 'scale' | 'cnode'> & {
  plugin: PluginImplement;
};

/** What an application registers for one kind of plugin. */
export interface Plugin {
  readonly kind: string;
  /** Puts its content into a `CNode` with the `cnode` that it is given. */
  render: ComponentType<PluginRenderProps>;
  /** What an inserted one has unless its description says otherwise. */
  readonly defaultAttributes?: Readonly<Record<string, unknown>>;
  hitTest?(instance: PluginImplement, x: number, y: number, hitMargin: number): boolean;
  willInterruptEvent?(instance: PluginImplement, event: Event): boolean;
}

/** What the screens need of the application's plugins, which the room keeps, a layer above. */
export interface PluginRegistry {
  findPlugin(kind: string): Plugin | undefined;
  getPluginContext(kind: string): Record<string, unknown> | undefined;
}

interface PlayerState {
  isPlaying?: boolean;
  /** Ms into the replay. */
  timestamp?: number;
}

/** What the plugins of one displayer share. */
export class PluginManager {
  private playerState: PlayerState = {};
  private readonly listeners = new Set<(state: PlayerState) => void>();

  constructor(
    readonly operator: PluginOperator,
    private readonly registry: PluginRegistry,
  ) {}

  findPlugin(kind: string): Plugin | undefined {
    return this.registry.findPlugin(kind);
  }

  contextOf(kind: string): Record<string, unknown> | undefined {
    return this.registry.getPluginContext(kind);
  }

  /** A replay pauses the plugins' media with itself. */
  get isPlaying(): boolean {
    return this.playerState.isPlaying ?? true;
  }

  setPlayerState(state: PlayerState): void {
    this.playerState = { ...this.playerState, ...state };
    for (const listener of this.listeners) listener(this.playerState);
  }

  /** Gives the undo. */
  onPlayerState(listener: (state: PlayerState) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }
}

/** One plugin on the board, as its renderer sees it. */
export class PluginImplement {
  private readonly disposers: (() => void)[] = [];

  constructor(
    private readonly manager: PluginManager,
    readonly plugin: Plugin,
    private readonly component: PluginComponent,
  ) {}

  get identifier(): string {
    return this.component.identifier;
  }
  get attributes(): Readonly<Record<string, unknown>> {
    return this.component.attributes;
  }
  /** What the application has told the plugins of this kind. */
  get context(): Readonly<Record<string, unknown>> | undefined {
    return this.manager.contextOf(this.component.kind);
  }
  get isWritable(): boolean {
    return this.manager.operator.isWritable();
  }
  /** Ms on the clock that all members share. */
  get now(): number {
    return this.manager.operator.now();
  }
  get isPlaying(): boolean {
    return this.manager.isPlaying;
  }

  /** Until the plugin leaves the screen, or the undo is called. */
  onPlayerState(listener: (state: PlayerState) => void): () => void {
    const undo = this.manager.onPlayerState(listener);
    this.disposers.push(undo);
    return undo;
  }
  /** Only what is named travels: what another member changes meanwhile stays changed. */
  putAttributes(partial: Record<string, unknown>): void {
    this.manager.operator.update(this.identifier, { attributes: partial });
  }
  remove(): void {
    this.manager.operator.remove(this.identifier);
  }
  dispose(): void {
    for (const dispose of this.disposers.splice(0)) dispose();
  }
}

/** By identifier: the plugins that are on a screen now. */
const mounted = new Map<string, PluginImplement>();

const instanceOf = ({ payload }: ComponentImplement) => mounted.get((payload as PluginComponent).identifier);

export const hitPlugin: HitTest = ({ context }, component, x, y, hitMargin) => {
  if (context.disalbeImageHit || !(component.payload as PluginComponent).selectable) return false;
  const instance = instanceOf(component);
  return instance !== undefined && (instance.plugin.hitTest?.(instance, x, y, hitMargin) ?? true);
};

function create(manager: PluginManager, component: PluginComponent): PluginImplement | undefined {
  const plugin = manager.findPlugin(component.kind);
  return plugin && new PluginImplement(manager, plugin, component);
}

/** In a preview only its place is marked: a second player would play. */
export function PluginRender(props: HtmlRendererProps) {
  const isPreview = props.screen.layoutMode === RenderLayoutMode.Preview;
  return isPreview ? <CNode context={props.cnode} className="plugin-preview" /> : <LivePlugin {...props} />;
}

const LivePlugin = observer(function LivePlugin({
  payload,
  context,
  margin,
  origin,
  size,
  scale,
  cnode,
}: HtmlRendererProps) {
  const component = payload as PluginComponent;
  const [instance] = useState(() => create(context.pluginManager, component));
  useEffect(() => {
    if (!instance) return undefined;
    // Where several screens show it, the first one answers for it.
    if (!mounted.has(instance.identifier)) mounted.set(instance.identifier, instance);
    return () => {
      if (mounted.get(instance.identifier) === instance) mounted.delete(instance.identifier);
      instance.dispose();
    };
  }, [instance]);
  if (!instance || !isPilvoWrappedObjectAccessible(component)) return null;
  const Render = instance.plugin.render;
  return <Render plugin={instance} {...{ margin, origin, size, scale, cnode }} />;
});

PluginRender.willInterruptEvent = (
  _screen: unknown,
  component: ComponentImplement,
  event: Event,
): boolean => {
  const instance = instanceOf(component);
  return !instance || (instance.plugin.willInterruptEvent?.(instance, event) ?? false);
};
