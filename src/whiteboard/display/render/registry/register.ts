/*
 * Collects renderers and parameters for model classes and binds them to eight engines, one for
 * each layer of the board. The define methods only fill tables keyed by class id; complete then
 * makes one definition per class, binds the renderers to their engines with it and empties the
 * tables. Everything must therefore sign in before complete is called. The engines live on in the
 * single register that the module exports, so callers that ask for them by kind share the same
 * objects.
 */
import { observer } from 'mobx-react-lite';
import type { FunctionComponent } from 'react';
import { findClassId, type Synced } from '../../../sync/engine/index';
import {
  CanvasRenderMode,
  createCanvasRenderEngine,
  createComponentDefinition,
  creatHTMLRenderEngine,
  isCanvasRenderEngine,
  isHTMLRenderEngine,
  type CanvasRendererClass,
  type ComponentDefinitionImplement,
  type HtmlRenderer,
  type HtmlRendererProps,
  type LegacyLayoutNode,
  type AbstractRenderEngine,
} from '../../engine/index';
import type { ComponentDefinitionParams, FindTarget } from '../../engine/tree/component-definition';
import { RenderEngine } from './engine-kind';

type ModelClass = abstract new (...args: never[]) => Synced;

/** How the objects of one model class are shown. */
export interface DefinitionRecord {
  readonly definition: ComponentDefinitionImplement;
  readonly payloadType: ModelClass;
  readonly disableVisionTrim: boolean;
  readonly findTarget: FindTarget | undefined;
}

interface Renderers {
  htmlRender?: HtmlRenderer;
  canvasConstructor?: CanvasRendererClass;
}

/** The board's layers from the bottom up, as their engines' order indexes. */
export enum TavlaLayouts {
  /**
   * Members count up from 0 to FloatBar at 7, so a layer put in between lifts all that follow.
   */
  Background,
  HtmlGraphics,
  CanvasGraphics,
  TopGraphics,
  Plugin,
  Component,
  MouseCursor,
  FloatBar,
}

/** Where the renderers sign in, each for a model class and an engine. */
class RegisterImplement {
  readonly backgroundEngine = creatHTMLRenderEngine({
    fixedSize: true,
    orderIndex: TavlaLayouts.Background,
    className: 'background',
  });
  /**
   * This and the canvas engine are alternatives: a canvas screen leaves this one out, an SVG
   * screen the other.
   */
  readonly htmlGraphicsEngine = creatHTMLRenderEngine({
    fixedSize: true,
    isSVG: true,
    orderIndex: TavlaLayouts.HtmlGraphics,
    className: 'graphics',
  });
  readonly canvasGraphicsEngine = createCanvasRenderEngine({
    fixedSize: true,
    orderIndex: TavlaLayouts.CanvasGraphics,
    renderMode: CanvasRenderMode.PerformanceWhileTransition,
  });
  readonly topGraphicsEngine = creatHTMLRenderEngine({
    fixedSize: true,
    orderIndex: TavlaLayouts.TopGraphics,
    className: 'graphics',
  });
  readonly pluginEngine = creatHTMLRenderEngine({ orderIndex: TavlaLayouts.Plugin, className: 'component' });
  readonly componentEngine = creatHTMLRenderEngine({
    orderIndex: TavlaLayouts.Component,
    className: 'component',
  });
  readonly mouseCurosrEngine = creatHTMLRenderEngine({ orderIndex: TavlaLayouts.MouseCursor });
  readonly floatBarEngine = creatHTMLRenderEngine({
    orderIndex: TavlaLayouts.FloatBar,
    className: 'component',
  });

  /** By engine id, then by model class id. */
  private readonly renderers = new Map<string, Map<number, Renderers>>();
  private readonly payloadTypes = new Map<number, ModelClass>();
  private readonly parameters = new Map<number, ComponentDefinitionParams>();

  defineHtmlRender(
    engine: AbstractRenderEngine,
    modelClass: ModelClass,
  ): <Renderer extends HtmlRenderer>(renderer: Renderer) => Renderer {
    return (renderer) => {
      this.renderersOf(engine, modelClass).htmlRender = renderer;
      return renderer;
    };
  }

  defineCanvas(
    engine: AbstractRenderEngine,
    modelClass: ModelClass,
  ): <Renderer extends CanvasRendererClass>(renderer: Renderer) => Renderer {
    return (renderer) => {
      this.renderersOf(engine, modelClass).canvasConstructor = renderer;
      return renderer;
    };
  }

  defineComponent(modelClass: ModelClass, parameters: ComponentDefinitionParams): void {
    // The last call for a class wins. Parameters alone make no record: the class needs a renderer
    // as well.
    this.parameters.set(findClassId(modelClass as never), parameters);
  }

  /** Makes the definitions of all that signed in, and forgets it. */
  complete(): DefinitionRecord[] {
    const records = new Map<number, DefinitionRecord>();
    // Without a kind, engines gives both graphics engines, so the renderers for SVG and for canvas
    // are bound in the same pass.
    for (const engine of this.engines())
      for (const [classId, renderers] of this.renderers.get(engine.id) ?? []) {
        // A class met on a second engine reuses its record, so that one definition carries its
        // renderers on all engines.
        const record = records.get(classId) ?? this.createRecord(classId);
        records.set(classId, record);
        bind(engine, record.definition, renderers);
      }
    // What was bound lives on in the engines and the records. A second call would find empty
    // tables and return an empty list.
    for (const table of [this.renderers, this.payloadTypes, this.parameters]) table.clear();
    return [...records.values()];
  }

  /** Those that a screen of this kind uses. */
  engines(kind?: RenderEngine): AbstractRenderEngine[] {
    // With no kind both conditions let their engine in and all eight come back; with a kind,
    // seven. The order here isn't the stacking order, which the order indexes give.
    return [
      this.backgroundEngine,
      this.topGraphicsEngine,
      this.pluginEngine,
      this.componentEngine,
      this.mouseCurosrEngine,
      this.floatBarEngine,
      ...(kind === RenderEngine.Canvas ? [] : [this.htmlGraphicsEngine]),
      ...(kind === RenderEngine.SVG ? [] : [this.canvasGraphicsEngine]),
    ];
  }

  /**
   * Finds or makes the entry for an engine and a class and hands out the stored object itself, so
   * that callers fill it in place.
   */
  private renderersOf(engine: AbstractRenderEngine, modelClass: ModelClass): Renderers {
    const classId = findClassId(modelClass as never);
    this.payloadTypes.set(classId, modelClass);
    const byClass = this.renderers.get(engine.id) ?? new Map<number, Renderers>();
    this.renderers.set(engine.id, byClass);
    const renderers = byClass.get(classId) ?? {};
    byClass.set(classId, renderers);
    return renderers;
  }

  private createRecord(classId: number): DefinitionRecord {
    const payloadType = this.payloadTypes.get(classId)!;
    // A class without parameters takes its constructor's name, false for disableVisionTrim and no
    // findTarget.
    const parameters = this.parameters.get(classId) ?? { name: payloadType.name };
    return Object.freeze({
      definition: createComponentDefinition(parameters),
      payloadType,
      disableVisionTrim: parameters.disableVisionTrim ?? false,
      findTarget: parameters.findTarget,
    });
  }
}

function bind(
  engine: AbstractRenderEngine,
  definition: ComponentDefinitionImplement,
  renderers: Renderers,
): void {
  const { htmlRender, canvasConstructor } = renderers;
  // A renderer is bound only to an engine of its own sort, and the HTML one is wrapped first so
  // that it follows the model.
  if (htmlRender && isHTMLRenderEngine(engine)) engine.bind(definition)(observed(htmlRender));
  if (canvasConstructor && isCanvasRenderEngine(engine)) engine.bind(definition, canvasConstructor);
}

/** Draws again whenever something changes that the renderer read of the model. */
export function observed(renderer: HtmlRenderer): HtmlRenderer {
  const { isVisible, willInterruptEvent, crowd } = renderer;
  const component: HtmlRenderer = observer(renderer as FunctionComponent<HtmlRendererProps>);
  // The observer wrapper is a component of its own, so what hangs on the renderer as properties is
  // put on it too.
  return Object.assign(component, { isVisible, willInterruptEvent, crowd });
}

export const register = new RegisterImplement();

/** The layers of a scene whose screens name no engines. */
export const createLayoutDescriptions = (kind: RenderEngine): LegacyLayoutNode => ({
  engines: Object.fromEntries(register.engines(kind).map((engine) => [engine.id, engine])),
});
