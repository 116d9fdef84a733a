import { AnimationPriority } from '../../../sync/engine/animation-frames';
import { Spring } from '../spring';
import type { CameraStateRecord } from './camera-state';

/** A change of the scale by 1 counts as much as a way of so many scene units. */
const kScale = 700;

type Point3 = readonly number[];

const pointOf = ({ centerX, centerY, scale }: CameraStateRecord): Point3 => [
  centerX,
  centerY,
  scale * kScale,
];
const ORIGIN: Point3 = [0, 0, 0];

/** Carries a screen's camera to its target: the spring runs to zero, and the target is what it is counted from. */
export class CameraAnimation {
  private reference: Point3;
  private readonly spring: Spring;
  private _isTransition = false;

  constructor(
    camera: CameraStateRecord,
    onFrame?: (camera: CameraStateRecord, isTransition: boolean) => void,
  ) {
    this.reference = pointOf(camera);
    this.spring = new Spring(AnimationPriority.CameraMoving, ORIGIN, (point, isFinal) =>
      onFrame?.(this.convertPointToCamera(point), this._isTransition || !isFinal),
    );
  }

  get isTransition(): boolean {
    return this._isTransition;
  }
  /** Whether more frames are to come, from the user's hand or from the spring. */
  get isMoving(): boolean {
    return this._isTransition || this.spring.isRunning;
  }
  /** Where the camera will come to rest. */
  get target(): CameraStateRecord {
    return this.convertPointToCamera(ORIGIN);
  }

  moveTo(camera: CameraStateRecord, isTransition: boolean): void {
    const target = pointOf(camera);
    const offset = this.reference.map((value, i) => value - target[i]!);
    this._isTransition = isTransition;
    this.reference = target;
    this.spring.moveToAndChangeCoordinate(offset, ORIGIN);
  }

  moveToRightNow(camera: CameraStateRecord, isTransition: boolean): void {
    this._isTransition = isTransition;
    this.reference = pointOf(camera);
    this.spring.moveRightNow(ORIGIN);
  }

  convertPointToCamera(point: Point3): CameraStateRecord {
    const [x, y, scale] = this.reference.map((value, i) => value + point[i]!) as [number, number, number];
    return { centerX: x, centerY: y, scale: scale / kScale };
  }

  stop(): void {
    this.spring.stop();
  }
}
