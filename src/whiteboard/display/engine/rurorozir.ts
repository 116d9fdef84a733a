import type { DeviceType, LogWriter } from '../../primitives';
import { SceneImplement, type LegacyLayoutNode } from './tree/scene';

/** Root of the display engine: one for each instance of the package. */
export class Rurorozir {
  constructor(readonly deviceType: DeviceType) {}

  createScene(logger: LogWriter): SceneImplement {
    return SceneImplement.create(this.deviceType, logger);
  }

  createSceneWithLegacyLayoutDescriptions(descriptions: LegacyLayoutNode, logger: LogWriter): SceneImplement {
    return SceneImplement.create(this.deviceType, logger, descriptions);
  }
}
