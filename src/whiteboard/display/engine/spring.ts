import { onNextFrame, type AnimationPriority } from '../../sync/engine/animation-frames';

interface SpringParameters {
  /** Nearer than this, and slower than `zeroSpeed`, it has arrived. */
  matchingDistance: number;
  zeroSpeed: number;
  /** Share of the way that is added to the speed at each step. */
  kDistance: number;
  /** Share of the speed that lasts from step to step; near the target the heavy one. */
  velocityDamping: number;
  heavyDampingRadius: number;
  heavyDampingSpeed: number;
}

const NEAR: SpringParameters = {
  matchingDistance: 2,
  zeroSpeed: 0.55,
  kDistance: 0.17,
  velocityDamping: 0.55,
  heavyDampingRadius: 15,
  heavyDampingSpeed: 0.25,
};
const FAR: SpringParameters = { ...NEAR, kDistance: 0.12, velocityDamping: 0.35, heavyDampingSpeed: 0.35 };

/** From this distance on a motion starts gently, so that the eye can follow it. */
const FAR_DISTANCE = 400;

/** The parameters are made for 60 steps a second; a slow page takes several at a time. */
const STEP_MS = 1000 / 60;
const MAX_STEPS_PER_FRAME = 6;

const lengthOf = (vector: readonly number[]): number => Math.hypot(...vector);

/** A point of n coordinates that runs to its target over animation frames. */
export class Spring {
  point: readonly number[];
  private velocity: number[];
  private target: readonly number[];
  private parameters = NEAR;
  private lastFrame: number | undefined;
  private cancelFrame: (() => void) | undefined;

  constructor(
    private readonly priority: AnimationPriority,
    start: readonly number[],
    private readonly onFrame: (point: readonly number[], isFinal: boolean) => void,
  ) {
    this.point = start;
    this.target = start;
    this.velocity = start.map(() => 0);
  }

  get isRunning(): boolean {
    return this.cancelFrame !== undefined;
  }

  moveTo(target: readonly number[]): void {
    this.target = target;
    this.parameters = lengthOf(this.wayLeft()) > FAR_DISTANCE ? FAR : NEAR;
    if (!this.isRunning) this.lastFrame = undefined;
    this.request();
  }

  moveRightNow(target: readonly number[]): void {
    this.stop();
    this.point = target;
    this.target = target;
    this.velocity = target.map(() => 0);
  }

  /** The same place under new coordinates, `offset` further on; then it runs to the target. */
  moveToAndChangeCoordinate(offset: readonly number[], target: readonly number[]): void {
    this.point = this.point.map((value, i) => value + offset[i]!);
    this.moveTo(target);
  }

  stop(): void {
    this.cancelFrame?.();
    this.cancelFrame = undefined;
  }

  private request(): void {
    this.cancelFrame ??= onNextFrame(this.priority, (now) => this.run(now));
  }

  private run(now: number): void {
    this.cancelFrame = undefined;
    const steps = Math.round((now - (this.lastFrame ?? now)) / STEP_MS);
    this.lastFrame = now;
    for (let i = Math.min(Math.max(1, steps), MAX_STEPS_PER_FRAME); i > 0; i--) this.step();
    const isFinal = this.hasArrived();
    if (isFinal) this.moveRightNow(this.target);
    else this.request();
    this.onFrame(this.point, isFinal);
  }

  private step(): void {
    const way = this.wayLeft();
    const { kDistance, velocityDamping, heavyDampingRadius, heavyDampingSpeed } = this.parameters;
    const kept = lengthOf(way) < heavyDampingRadius ? heavyDampingSpeed : velocityDamping;
    this.velocity = this.velocity.map((speed, i) => speed * kept + way[i]! * kDistance);
    this.point = this.point.map((value, i) => value + this.velocity[i]!);
  }

  private hasArrived(): boolean {
    const { matchingDistance, zeroSpeed } = this.parameters;
    return lengthOf(this.wayLeft()) < matchingDistance && lengthOf(this.velocity) < zeroSpeed;
  }

  private wayLeft(): number[] {
    return this.target.map((value, i) => value - this.point[i]!);
  }
}
