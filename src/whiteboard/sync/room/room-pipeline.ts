import type { ScreenType } from '../../display/index';
import { CameraSharing } from './camera-sharing';
import type { CameraObserver } from './displayer/camera-observer';
import type { StateTrigger } from './displayer/state-trigger';
import { RoomInput, type RoomInputOptions } from './input/room-input';
import { createRoomState, type RoomStateOptions, type RoomStateRecord } from './room-state';

type Shared = Omit<RoomStateOptions, 'viewStateObserver'> & Omit<RoomInputOptions, 'convertPointToScene'>;

export interface RoomPipelineOptions extends Shared {
  cameraObserver: CameraObserver;
  screenType: ScreenType;
  isConnected(): boolean;
}

/** What ties a room's views to its model, once both are there. */
export class RoomPipeline {
  readonly input: RoomInput;
  readonly cameraSharing: CameraSharing;
  readonly stateTrigger: StateTrigger<RoomStateRecord>;

  constructor(options: RoomPipelineOptions) {
    const { viewsHub } = options;
    this.input = new RoomInput({
      ...options,
      convertPointToScene: (x, y) => viewsHub.writableView?.screen.convertPointToScene(x, y) ?? { x, y },
    });
    const { viewStateObserver } = this.input;
    this.cameraSharing = new CameraSharing({ ...options, viewStateObserver });
    this.stateTrigger = createRoomState({ ...options, viewStateObserver });
  }

  release(): void {
    this.input.release();
    this.cameraSharing.release();
    this.stateTrigger.dispose();
  }
}
