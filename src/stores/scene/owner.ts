import type { AppStore } from '../contract';
import type { MediaStore } from '../media';
import type { PretestStore } from '../pretest';
import type { RoomStore } from '../room';
import type { SceneStore } from './index';

/** The root store as scene, media and pretest store see it: they know more of each other than the rest does. */
export interface MediaOwner extends Omit<
  AppStore,
  'sceneStore' | 'mediaStore' | 'pretestStore' | 'roomStore'
> {
  readonly sceneStore: SceneStore;
  readonly mediaStore: MediaStore;
  readonly pretestStore: PretestStore;
  readonly roomStore: RoomStore;
}
