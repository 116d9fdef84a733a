import type { Size } from '../../../primitives';
import { validCamera, type CameraBorder } from './camera-border';
import type { CameraStateRecord } from './camera-state';

/**
 * For a border that changes while fingers hold the board. The gesture goes on from the camera with which
 * it began; `transform` carries what it gives over into the new border.
 */
export class CameraBorderTransformer {
  transform = { deltaX: 0, deltaY: 0, scale: 1 };
  /** The current border as the gesture must take it, so that it holds once `transform` is applied. */
  adaptOriginBorder: CameraBorder;

  constructor(border: CameraBorder) {
    this.adaptOriginBorder = border;
  }

  /** `camera` is the gesture's, without `transform`. One that fits the new border too stays where it is. */
  setCurrentBorder(border: CameraBorder, camera: CameraStateRecord, size: Size): void {
    const middle = { x: size.width / 2, y: size.height / 2 };
    // How far the fingers have pulled it behind the old border is not the new one's doing.
    const from = validCamera(camera, size, this.adaptOriginBorder, middle);
    const to = validCamera(this.apply(from), size, border, middle);
    const [deltaX, deltaY, scale] = [
      to.centerX - from.centerX,
      to.centerY - from.centerY,
      to.scale / from.scale,
    ];
    this.transform = { deltaX, deltaY, scale };
    // The gesture's view is `scale` times as large as the one that is shown, and needs the same room to move.
    const excess = 1 / from.scale - 1 / to.scale;
    this.adaptOriginBorder = {
      damping: border.damping,
      centerX: border.centerX - deltaX,
      centerY: border.centerY - deltaY,
      width: border.width + size.width * excess,
      height: border.height + size.height * excess,
      minScale: border.minScale / scale,
      maxScale: border.maxScale / scale,
    };
  }

  apply({ centerX, centerY, scale }: CameraStateRecord): CameraStateRecord {
    const { deltaX, deltaY, scale: factor } = this.transform;
    return { centerX: centerX + deltaX, centerY: centerY + deltaY, scale: scale * factor };
  }
}
