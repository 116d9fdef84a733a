import { ApplianceNames, DeviceType, ScreenType } from '../../../contract';

/** Pixels around the pointer that count as hit. A finger covers what it points at. */
const MOUSE_RADIUS = 4;
const FINGER_RADIUS = 12;
/** A pressed eraser takes along what it passes by. */
const ERASER_FACTOR = 2;

export class RadiusSelector {
  private readonly base: number;

  constructor(deviceType: DeviceType, screenType: ScreenType) {
    const isFinger =
      deviceType === DeviceType.Touch || (deviceType === DeviceType.Surface && screenType === ScreenType.Pad);
    this.base = isFinger ? FINGER_RADIUS : MOUSE_RADIUS;
  }

  radius(applianceName: ApplianceNames, isPressed: boolean): number {
    return applianceName === ApplianceNames.eraser && isPressed ? this.base * ERASER_FACTOR : this.base;
  }
}
