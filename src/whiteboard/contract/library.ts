import type { RenderEngine } from './enums';
import type { BezierCurvePainterFace, DynamicPptFace } from './screen';
import type { SceneComponent, SceneFace, Trigger } from './trigger';

type ClassOf<T> = abstract new (...args: never[]) => T;

/** The model half of the unit that is loaded at run time. */
export interface TavlaModel {
  /** The library of the root class. */
  default: object;
  SceneNode: ClassOf<SceneFace>;
  ApplianceComponent: ClassOf<SceneComponent>;
  BackgroundImage: ClassOf<SceneComponent & { readonly src: string; readonly previewURL?: string }>;
  TextareaShape: ClassOf<SceneComponent>;
  PluginComponent: ClassOf<SceneComponent>;
}

/** What a displayer calls of the drawing half. It knows no renderer. */
export interface TavlaRender {
  TavlaModel: TavlaModel;
  createDynamicPpt(options: object): DynamicPptFace;
  EnginesHub: new (kind: RenderEngine) => object;
  BezierCurvePainter?: new (ratios: readonly number[]) => BezierCurvePainterFace;
}

/** What a displayer receives when the model is loaded. */
export interface LibraryNode {
  /** Root class of the model. */
  libraryClass: new () => Trigger;
  modules: { TavlaModel: TavlaModel; TavlaRender: TavlaRender };
  appVersion: string;
}
