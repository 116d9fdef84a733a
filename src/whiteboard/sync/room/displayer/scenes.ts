import {
  ScenePathType,
  type SceneFace,
  type SceneRecord,
  type SceneStateRecord,
  type ScenePath,
  type TavlaModel,
  type Trigger,
} from '../../../contract';
import { copy } from '../../engine/index';
import { pathOfText, textOfPath } from '../../model/scenes/scene-path';

const recordOf = ({ name, ppt, componentsCount }: SceneFace): SceneRecord => ({
  name,
  ...(ppt && { ppt: copy(ppt) }),
  componentsCount,
});

function scenesOf(model: Trigger, directory: ScenePath): SceneRecord[] {
  return model.getSceneNames(directory).flatMap((name) => {
    const scene = model.scenes.getScene([...directory, name]);
    return scene ? [recordOf(scene)] : [];
  });
}

/** Where the room is in its tree of pages. */
export function readSceneState(model: Trigger): SceneStateRecord {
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

export function readEntireScenes(model: Trigger): Record<string, SceneRecord[]> {
  const directories = new Map(
    model.getAllScenePaths().map((path) => [textOfPath(path.slice(0, -1)), path.slice(0, -1)]),
  );
  return Object.fromEntries([...directories].map(([text, directory]) => [text, scenesOf(model, directory)]));
}

export function typeOfPath(model: Trigger, { SceneNode }: TavlaModel, path: string): ScenePathType {
  const found = model.scenes.findSceneOrGroup(pathOfText(path));
  if (!found) return ScenePathType.None;
  return found instanceof SceneNode ? ScenePathType.Page : ScenePathType.Dir;
}
