import { Synced } from '../../engine/index';
import type { PptRecord } from '../components/background-image';
import { SceneNode } from '../components/scene-node';
import { declare } from '../schema/declare';
import { countOf, isSamePpt, nodesIn, scenesByName, withGroupAt, type SceneGroup } from './scene-group';
import { textOfPath, type ScenePath } from './scene-path';

/** A scene as callers put it. Further fields may ride along. */
export interface SceneDefinition {
  name?: string;
  ppt?: PptRecord;
  [extra: string]: unknown;
}

/** A board always has a page; this is the first one. */
const FIRST_SCENE = 'init';

/** Pages and directories of the whole board, and directories on the way to a page. Every member lists them all. */
const MAX_SCENES = 10_000;
const MAX_DIRECTORIES = 20;

const namesIn = ({ scenes, groups }: SceneGroup): Map<string, number> =>
  new Map([...scenes, ...groups].map(({ name }) => [name, 0]));

/** All pages, in directories, and the one that the room shows. */
export class SceneManager extends Synced {
  declare protected rootSceneGroup: SceneGroup;
  declare protected _currentPath: ScenePath;
  /** What stands at the current path. */
  declare protected currentSceneCache: SceneNode;

  constructor() {
    super();
    this.rootSceneGroup = this.createRootSceneGroup();
    this.currentPath = [FIRST_SCENE];
  }

  get currentPath(): ScenePath {
    return this._currentPath;
  }
  set currentPath(path: ScenePath) {
    const scene = this.getScene(path);
    if (!scene) throw new Error(`cannot find scene with path ${textOfPath(path)}`);
    this._currentPath = path;
    this.currentSceneCache = scene;
  }
  get currentScene(): SceneNode {
    return this.currentSceneCache;
  }

  getScene(path: ScenePath): SceneNode | undefined {
    const group = this.findSceneGroup(path.slice(0, -1));
    return group && scenesByName(group).get(path.at(-1) ?? '');
  }

  /** Where a page is now; none when it was removed. */
  findPath(identifier: string, group = this.rootSceneGroup): ScenePath | undefined {
    if (identifier === this.currentScene.identifier) return this.currentPath;
    const scene = group.scenes.find((child) => child.identifier === identifier);
    if (scene) return [scene.name];
    for (const child of group.groups) {
      const path = this.findPath(identifier, child);
      if (path) return [child.name, ...path];
    }
    return undefined;
  }

  listScenes(directory: ScenePath): string[] {
    return this.findSceneGroup(directory)?.scenes.map((scene) => scene.name) ?? [];
  }

  listSceneGroups(directory: ScenePath): string[] {
    return this.findSceneGroup(directory)?.groups.map((group) => group.name) ?? [];
  }

  listAllScenes(): ScenePath[] {
    return this.collectScenes(this.rootSceneGroup, [], []);
  }

  listNodes(): SceneNode[] {
    return nodesIn(this.rootSceneGroup);
  }

  putScene(directory: ScenePath, scene: SceneNode, index?: number): void {
    this.putScenes(directory, [scene], index);
  }

  /**
   * Two members may put the same page at once, and a courseware is put again when it is reopened. The
   * same slide keeps the old page with its drawings, another slide replaces it, and a blank page gets
   * a free name.
   */
  putScenes(directory: ScenePath, added: readonly SceneNode[], index?: number): void {
    if (!added.length) return;
    const group = this.makeSceneGroup(directory, added.length);
    const scenes = [...group.scenes];
    const known = new Map(scenesByName(group));
    const taken = namesIn(group);
    added.forEach((scene, i) => {
      const old = known.get(scene.name);
      if (old && scene.ppt && isSamePpt(old, scene)) return;
      if (old && scene.ppt) {
        scenes[scenes.indexOf(old)] = scene;
        if (old === this.currentScene) this.currentSceneCache = scene;
      } else {
        scene.name = this.findNextName(taken, scene.name);
        scenes.splice(index === undefined ? scenes.length : index + i, 0, scene);
      }
      known.set(scene.name, scene);
    });
    this.changeGroup(directory, (before) => ({ ...before, scenes }));
  }

  /** A scene, or a directory with all that it holds. What isn't there needs no removal. */
  removePath(path: ScenePath): void {
    const next = this.findNextScenePathInTree(path);
    const name = path.at(-1);
    if (name === undefined || !next) this.rootSceneGroup = this.createRootSceneGroup();
    else {
      this.changeGroup(path.slice(0, -1), (group) => ({
        ...group,
        scenes: group.scenes.filter((scene) => scene.name !== name),
        groups: group.groups.filter((child) => child.name !== name),
      }));
      this.cleanIfSceneGroupEmpty(path.slice(0, -1));
    }
    if (!this.getScene(this.currentPath) || !next) this.currentPath = next ?? [FIRST_SCENE];
  }

  /** Into a directory, or to a new path. The drawings and, when it is shown, the room go along. */
  moveScene(from: ScenePath, to: ScenePath, index?: number): void {
    const scene = this.getScene(from);
    if (!scene) throw new Error(`cannot find scene with path ${textOfPath(from)}`);
    if (this.isPathEquals(from, to)) return;
    const isShown = this.isPathEquals(from, this.currentPath);
    const directory = this.findSceneGroup(to) ? to : to.slice(0, -1);
    this.makeSceneGroup(directory);
    this.changeGroup(from.slice(0, -1), (group) => ({
      ...group,
      scenes: group.scenes.filter((other) => other !== scene),
    }));
    if (directory !== to) scene.name = to.at(-1)!;
    this.insertScene(directory, scene, index);
    this.cleanIfSceneGroupEmpty(from.slice(0, -1));
    if (isShown) this.currentPath = [...directory, scene.name];
  }

  findSceneOrGroup(path: ScenePath): SceneNode | SceneGroup | undefined {
    return this.getScene(path) ?? this.findSceneGroup(path);
  }

  isPathEquals(a: ScenePath, b: ScenePath): boolean {
    return a.length === b.length && this.checkPathIncludesPrefix(a, b);
  }

  checkPathIncludesPrefix(path: ScenePath, prefix: ScenePath): boolean {
    return prefix.every((name, i) => path[i] === name);
  }

  /** A directory's scenes stand before those of its subdirectories. */
  private collectScenes(group: SceneGroup, path: ScenePath, collected: ScenePath[]): ScenePath[] {
    for (const scene of group.scenes) collected.push([...path, scene.name]);
    for (const child of group.groups) this.collectScenes(child, [...path, child.name], collected);
    return collected;
  }

  private changeGroup(path: ScenePath, change: (group: SceneGroup) => SceneGroup): void {
    this.rootSceneGroup = withGroupAt(this.rootSceneGroup, path, change);
  }

  private cleanIfSceneGroupEmpty(path: ScenePath): void {
    const group = this.findSceneGroup(path);
    if (!path.length || !group || !this.isSceneGroupEmpty(group)) return;
    const parent = path.slice(0, -1);
    this.changeGroup(parent, (outer) => ({
      ...outer,
      groups: outer.groups.filter((child) => child !== group),
    }));
    this.cleanIfSceneGroupEmpty(parent);
  }

  private isSceneGroupEmpty({ scenes, groups }: SceneGroup): boolean {
    return !scenes.length && !groups.length;
  }

  private findSceneGroup(path: ScenePath): SceneGroup | undefined {
    return path.reduce<SceneGroup | undefined>(
      (group, name) => group?.groups.find((child) => child.name === name),
      this.rootSceneGroup,
    );
  }

  /** Makes what is missing on the way, for so many more pages. */
  private makeSceneGroup(path: ScenePath, more = 0): SceneGroup {
    if (path.length > MAX_DIRECTORIES) throw new Error('the page lies too deep');
    if (countOf(this.rootSceneGroup) + path.length + more > MAX_SCENES)
      throw new Error('the board has too many pages');
    path.forEach((name, depth) => {
      const way = path.slice(0, depth + 1);
      if (this.getScene(way)) throw new Error(`${textOfPath(way)} is a scene and holds no others`);
      if (this.findSceneGroup(way)) return;
      this.changeGroup(way.slice(0, -1), (group) => ({
        ...group,
        groups: group.groups.concat([this.createSceneGroup(name)]),
      }));
    });
    return this.findSceneGroup(path)!;
  }

  private insertScene(directory: ScenePath, scene: SceneNode, index?: number): void {
    this.changeGroup(directory, (group) => {
      scene.name = this.findNextName(namesIn(group), scene.name);
      return { ...group, scenes: group.scenes.toSpliced(index ?? group.scenes.length, 0, scene) };
    });
  }

  private createRootSceneGroup(): SceneGroup {
    return { ...this.createSceneGroup(''), scenes: [new SceneNode(FIRST_SCENE)] };
  }

  /** What to show when `removed` goes and the shown scene with it. */
  private findNextScenePathInTree(removed: ScenePath): ScenePath | undefined {
    for (let depth = removed.length - 1; depth >= 0; depth--) {
      const next = this.findNextPathStackInTree(removed.slice(0, depth), removed);
      if (next) return next;
    }
    return undefined;
  }

  /** In a directory itself, else below it: the scene that followed, or the last one. */
  private findNextPathStackInTree(directory: ScenePath, removed: ScenePath): ScenePath | undefined {
    const group = this.findSceneGroup(directory);
    if (!group) return undefined;
    const isRemoved = (path: ScenePath) => this.checkPathIncludesPrefix(path, removed);
    const paths = this.collectScenes(group, directory, []);
    const siblings = paths.filter((path) => path.length === directory.length + 1);
    for (const list of [siblings, paths]) {
      const next = list[list.findLastIndex(isRemoved) + 1] ?? list.findLast((path) => !isRemoved(path));
      if (next) return next;
    }
    return undefined;
  }

  /**
   * The name itself when it is free, else with the next free number at its end. It is taken then. Each taken name
   * leads to the number that was free after it: thousands of equal ones would else be tried in turn.
   */
  private findNextName(taken: Map<string, number>, name: string): string {
    const [, stem = '', digits = ''] = /^(.*?)(\d{0,9})$/s.exec(name) ?? [];
    const passed: string[] = [];
    let number = Number(digits);
    let free = name;
    while (taken.has(free)) {
      passed.push(free);
      number = taken.get(free) || number + 1;
      free = `${stem}${number}`;
    }
    for (const other of [...passed, free]) taken.set(other, number + 1);
    return free;
  }

  private createSceneGroup(name: string): SceneGroup {
    return { name, scenes: [], groups: [] };
  }
}

declare({ classId: 42, clazz: SceneManager });
