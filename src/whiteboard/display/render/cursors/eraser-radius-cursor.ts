import type { LogWriter, Point } from '../../../primitives';
import { ROOT_CLASS } from '../style/inject';

/** A ring around the pressed eraser that shows how far it reaches: a finger or a pen has no cursor. */
export class EraserRadiusCursor {
  private ring: HTMLElement | undefined;

  constructor(private readonly logger: Pick<LogWriter, 'debug'>) {}

  /** `element` holds the screen on which point and radius are counted. Without a radius there is no ring. */
  update(element: HTMLElement | null | undefined, { x, y }: Point, radius: number): void {
    if (!element || !radius) return this.release();
    const { style } = (this.ring ??= this.createRing(element, radius));
    style.width = style.height = `${2 * radius}px`;
    style.transform = `translate(${x - radius}px, ${y - radius}px)`;
  }

  release(): void {
    this.ring?.remove();
    this.ring = undefined;
  }

  private createRing(element: HTMLElement, radius: number): HTMLElement {
    this.logger.debug('erase with radius', radius);
    const ring = document.createElement('div');
    ring.className = 'eraser-radius';
    element.querySelector(`.${ROOT_CLASS}`)?.append(ring);
    return ring;
  }
}
