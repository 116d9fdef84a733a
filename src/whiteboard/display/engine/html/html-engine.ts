import type { ComponentType, CSSProperties } from 'react';
import { AbstractRenderEngine, type RenderLayoutOptions } from '../render-engine';
import type { Margin } from '../geometry';
import type { ScreenImplement } from '../screen/screen';
import type { ViewScreenContext } from '../screen/screen-context';
import type { ComponentImplement } from '../tree/component';
import {
  assertBindable,
  type ComponentDefinitionImplement,
  type IsVisible,
} from '../tree/component-definition';
import { HTMLRenderLayout } from './html-layout';
import type { NodeContext } from './node-context';

/** What a renderer of a page element is given. */
export interface HtmlRendererProps {
  screen: ScreenImplement;
  engine: HTMLRenderEngineImplement;
  context: ViewScreenContext;
  component: ComponentImplement;
  id: string;
  /** The model object. */
  payload: object;
  /** To be handed to the renderer's `CNode`. */
  cnode: NodeContext;
  /** With the component's margin; in scene units where the engine has a fixed size, else in pixels. */
  size: { width: number; height: number };
  margin: Margin;
  /** In scene units. */
  origin: { x: number; y: number };
  scale: number;
  /** The component's order index. */
  zIndex: number | undefined;
}

type WillInterruptEvent = (screen: ScreenImplement, component: ComponentImplement, event: Event) => boolean;

export interface CrowdProps {
  components: readonly ComponentImplement[];
  context: ViewScreenContext;
  /** Layer pixels for a scene unit. */
  scale: number;
}

/** Draws all components of a kind as one, when more than `above` are in view. */
interface Crowd {
  above: number;
  render: ComponentType<CrowdProps>;
}

export type HtmlRenderer = ComponentType<HtmlRendererProps> & {
  isVisible?: IsVisible;
  /** Whether the component keeps an event for its own element. */
  willInterruptEvent?: boolean | WillInterruptEvent;
  crowd?: Crowd;
};

export interface DefinitionNode {
  readonly render: ComponentType<HtmlRendererProps>;
  readonly willInterruptEvent: WillInterruptEvent;
  readonly crowd: Crowd | undefined;
}

export interface HtmlEngineOptions {
  orderIndex?: number;
  /** Elements are as large as in the scene, and the camera scales the whole layer. */
  fixedSize?: boolean;
  isSVG?: boolean;
  className?: string;
  style?: CSSProperties;
}

function interruptionOf(renderer: HtmlRenderer): WillInterruptEvent {
  const { willInterruptEvent = false } = renderer;
  return typeof willInterruptEvent === 'function'
    ? willInterruptEvent.bind(renderer)
    : () => willInterruptEvent;
}

/** Draws components as page elements, or as parts of one SVG element. */
export class HTMLRenderEngineImplement extends AbstractRenderEngine {
  readonly orderIndex: number | undefined;
  readonly fixedSize: boolean;
  readonly isSVG: boolean;
  readonly className: string | undefined;
  readonly style: Readonly<CSSProperties> | undefined;
  private readonly nodes = new Map<string, DefinitionNode>();

  constructor({ orderIndex, fixedSize = false, isSVG = false, className, style }: HtmlEngineOptions) {
    super();
    this.orderIndex = orderIndex;
    this.fixedSize = fixedSize;
    this.isSVG = isSVG;
    this.className = className;
    this.style = style && Object.freeze({ ...style });
  }

  bind(
    definition: ComponentDefinitionImplement,
  ): <Renderer extends HtmlRenderer>(renderer: Renderer) => Renderer {
    assertBindable(definition, this.nodes);
    return (renderer) => {
      const node = { render: renderer, willInterruptEvent: interruptionOf(renderer), crowd: renderer.crowd };
      this.nodes.set(definition.id, Object.freeze(node));
      definition.addEngine(this, renderer);
      return renderer;
    };
  }

  getDefinitionNode(definition: ComponentDefinitionImplement): DefinitionNode | undefined {
    return this.nodes.get(definition.id);
  }

  createRenderLayout(options: RenderLayoutOptions): HTMLRenderLayout {
    return new HTMLRenderLayout(this, options);
  }
}

export const creatHTMLRenderEngine = (options: HtmlEngineOptions): HTMLRenderEngineImplement =>
  new HTMLRenderEngineImplement(options);

export const isHTMLRenderEngine = (engine: unknown): engine is HTMLRenderEngineImplement =>
  engine instanceof HTMLRenderEngineImplement;
