import { slideKeyOf, type PptState, type SlideKey, type SlideStateAdapter } from '../slide/ppt-state';
import type { MediaTime } from './media-times';
import type { SlideId } from './slide-url';

/** How a room turns its pages. A player has none. */
export type PptHandler = Required<Pick<SlideStateAdapter, 'onPageJumpTo' | 'onPageToNext' | 'onPageToPrev'>>;

interface Host {
  pptHandler?: PptHandler;
  getPptState(): PptState | undefined;
  updateSlideState(state: PptState): void;
  updateMediaTime(time: Omit<MediaTime, 'userId'>): void;
  isShown(slide: SlideId): boolean;
  getWriters(): readonly string[] | undefined;
}

/**
 * What the slides of one board report to. Every screen's slide has timers and films that want to write;
 * only those of members who may write get through.
 */
export class MySlideStateAdapter implements SlideStateAdapter {
  disableInteractive = false;
  private isCommanded = false;

  constructor(private readonly host: Host) {}

  setDisableInteractive(disabled: boolean): void {
    this.disableInteractive = disabled;
  }

  /** Runs what the room itself has asked of a slide. It has checked the right, and may be about to turn back. */
  command(work: () => void): void {
    this.isCommanded = true;
    try {
      work();
    } finally {
      this.isCommanded = false;
    }
  }

  setState(uuid: string, index: number, pptState: PptState): void {
    if (!this.mayAct) return;
    if (this.isCommanded || this.host.isShown({ uuid, index }))
      this.host.updateSlideState({ ...pptState, uuid, pageIndex: index });
    else this.setMediaStates(slideKeyOf(uuid, index), pptState);
  }

  setMediaTime(uuid: string, index: number, shapeId: string, currentTime: number): void {
    if (this.mayAct) this.host.updateMediaTime({ slide: slideKeyOf(uuid, index), shapeId, currentTime });
  }

  /** Nobody is asked before this user, nor he himself, while nothing may be written from here. */
  getWriters(): readonly string[] | undefined {
    return this.disableInteractive ? [] : this.host.getWriters();
  }

  /** The step of a page that has none of its own. */
  turnPage(delta: number): void {
    if (delta > 0) this.onPageToNext();
    else this.onPageToPrev();
  }

  onPageToNext(): void {
    this.handler?.onPageToNext();
  }

  onPageToPrev(): void {
    this.handler?.onPageToPrev();
  }

  onPageJumpTo(uuid: string, slideNumber: number): void {
    this.handler?.onPageJumpTo(uuid, slideNumber);
  }

  private get mayAct(): boolean {
    return this.isCommanded || !this.disableInteractive;
  }

  private get handler(): PptHandler | undefined {
    return this.mayAct ? this.host.pptHandler : undefined;
  }

  /** A slide whose page has been left still says where its films have stopped. The rest of its record is old. */
  private setMediaStates(key: SlideKey, { mediaStates: given }: PptState): void {
    const own = given?.[key];
    if (own)
      this.host.updateSlideState({ mediaStates: { ...this.host.getPptState()?.mediaStates, [key]: own } });
  }
}
