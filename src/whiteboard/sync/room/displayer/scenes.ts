import { copy } from '../../engine/index';
import type * as TavlaModel from '../../model/index';
import type { ApplianceManager, PptRecord, SceneNode, ScenePath } from '../../model/index';
import { pathOfText, textOfPath } from '../../model/scenes/scene-path';

/** What stands at a path of the scene tree. */
export enum ScenePathType {
  None = 'none',
  Page = 'page',
  Dir = 'dir',
}

/** A scene as the room reads it back. */
export interface SceneRecord {
  /** Unique within its directory. */
  name: string;
  ppt?: PptRecord;
  componentsCount: number;
}

export interface SceneStateRecord {
  sceneName: string;
  scenePath: string;
  /** Path of the directory that holds the current scene. */
  contextPath: string;
  scenes: SceneRecord[];
  /** NaN when the current scene is not in `scenes`. */
  index: number;
}

const recordOf = ({ name, ppt, componentsCount }: SceneNode): SceneRecord => ({
  name,
  ...(ppt && { ppt: copy(ppt) }),
  componentsCount,
});

function scenesOf(model: ApplianceManager, directory: ScenePath): SceneRecord[] {
  return model.getSceneNames(directory).flatMap((name) => {
    const scene = model.scenes.getScene([...directory, name]);
    return scene ? [recordOf(scene)] : [];
  });
}

/** Where the room is in its tree of pages. */
export function readSceneState(model: ApplianceManager): SceneStateRecord {
  const path = model.getCurrentScenePath();
  const directory = path.slice(0, -1);
  const sceneName = path.at(-1) ?? '';
  const scenes = scenesOf(model, directory);
  const index = scenes.findIndex(({ name }) => name === sceneName);
  return {
    sceneName,
    scenePath: textOfPath(path),
    contextPath: textOfPath(directory),
    scenes,
    index: index < 0 ? NaN : index,
  };
}

export function readEntireScenes(model: ApplianceManager): Record<string, SceneRecord[]> {
  const directories = new Map(
    model.getAllScenePaths().map((path) => [textOfPath(path.slice(0, -1)), path.slice(0, -1)]),
  );
  return Object.fromEntries([...directories].map(([text, directory]) => [text, scenesOf(model, directory)]));
}

export function typeOfPath(
  model: ApplianceManager,
  { SceneNode }: typeof TavlaModel,
  path: string,
): ScenePathType {
  const found = model.scenes.findSceneOrGroup(pathOfText(path));
  if (!found) return ScenePathType.None;
  return found instanceof SceneNode ? ScenePathType.Page : ScenePathType.Dir;
}
