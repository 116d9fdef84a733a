/*
 * Links component definitions to the canvas renderers that draw them, and creates the layer that a
 * screen paints on. Binding stores the renderer under the definition's id and adds the engine to
 * the definition; a layer's painter then finds renderers through the engine. The options are fixed
 * at construction, and layers read the order and render mode from here.
 */
import { AbstractRenderEngine, type RenderLayoutOptions } from '../render-engine';
import { assertBindable, type ComponentDefinitionImplement } from '../tree/component-definition';
import { CanvasRenderLayout } from './canvas-layout';
import type { CanvasRendererClass } from './canvas-renderer';
import { CanvasRenderMode } from './render-mode';

export interface CanvasEngineOptions {
  orderIndex?: number;
  fixedSize?: boolean;
  renderMode?: CanvasRenderMode;
}

/** Draws components on canvases. */
export class CanvasRenderEngineImplement extends AbstractRenderEngine {
  readonly orderIndex: number | undefined;
  /** Whether shapes keep their size in the scene. On canvases they do in any case. */
  readonly fixedSize: boolean;
  readonly renderMode: CanvasRenderMode;
  /**
   * Layers look renderers up here when asked and hold no copy, so the map also answers for
   * definitions bound after a layer was created.
   */
  private readonly constructors = new Map<string, CanvasRendererClass>();

  constructor(options: CanvasEngineOptions) {
    super();
    const { orderIndex, fixedSize = false, renderMode = CanvasRenderMode.HighQuality } = options;
    this.orderIndex = orderIndex;
    this.fixedSize = fixedSize;
    this.renderMode = renderMode;
  }

  bind(definition: ComponentDefinitionImplement, renderer: CanvasRendererClass): void {
    // Comes before both changes: if it throws, neither the map nor the definition has been
    // touched.
    assertBindable(definition, this.constructors);
    this.constructors.set(definition.id, renderer);
    // The layer keeps a list of its own: it also paints what will come into view.
    definition.addEngine(this, { isVisible: renderer.isVisible ?? (() => false) });
  }

  /**
   * Gives undefined for a definition that was not bound to this engine.
   */
  getRenderConstructor(definition: ComponentDefinitionImplement): CanvasRendererClass | undefined {
    return this.constructors.get(definition.id);
  }

  createRenderLayout(options: RenderLayoutOptions): CanvasRenderLayout {
    return new CanvasRenderLayout(this, options);
  }
}

export const createCanvasRenderEngine = (options: CanvasEngineOptions): CanvasRenderEngineImplement =>
  new CanvasRenderEngineImplement(options);

export const isCanvasRenderEngine = (engine: unknown): engine is CanvasRenderEngineImplement =>
  engine instanceof CanvasRenderEngineImplement;
