import type { SceneNode } from '../components/scene-node';
import type { ScenePath } from './scene-path';

/** A directory of the scene tree. Groups are replaced, never changed. */
export interface SceneGroup {
  readonly name: string;
  readonly scenes: readonly SceneNode[];
  readonly groups: readonly SceneGroup[];
}

const byName = new WeakMap<SceneGroup, ReadonlyMap<string, SceneNode>>();

/** A deck is looked up page by page, so its names are read once. A new name comes with a new group. */
export function scenesByName(group: SceneGroup): ReadonlyMap<string, SceneNode> {
  let scenes = byName.get(group);
  if (!scenes) byName.set(group, (scenes = new Map(group.scenes.map((scene) => [scene.name, scene]))));
  return scenes;
}

type Change = (group: SceneGroup) => SceneGroup;

/** The tree with the group at `path` changed; missing groups on the way are left missing. */
export function withGroupAt(group: SceneGroup, path: ScenePath, change: Change): SceneGroup {
  const [name, ...rest] = path;
  if (name === undefined) return change(group);
  const groups = group.groups.map((child) =>
    child.name === name ? withGroupAt(child, rest, change) : child,
  );
  return { ...group, groups };
}

export const isSamePpt = (a: SceneNode, b: SceneNode): boolean =>
  a.ppt?.src === b.ppt?.src && a.ppt?.width === b.ppt?.width && a.ppt?.height === b.ppt?.height;

export const nodesIn = ({ scenes, groups }: SceneGroup): SceneNode[] => [
  ...scenes,
  ...groups.flatMap(nodesIn),
];

/** Of pages and directories. */
export const countOf = ({ scenes, groups }: SceneGroup): number =>
  groups.reduce((count, child) => count + 1 + countOf(child), scenes.length);
