import { createElement, type ReactNode } from 'react';
import type { Size } from '../../primitives';
import type { GlobalState, MemberDisplayer } from '../../sync/model/index';
import { RenderMode, stateOfNewDeck, type PptState, type SlideCallbacks } from '../slide/ppt-state';
import { DynamicComponent } from './dynamic-component';
import {
  globalStateOf,
  mediaTimesIn,
  removalOfEnded,
  withFilmsAtRest,
  withMediaTimes,
  type MediaTime,
} from './media-times';
import { SlideLoader, type LoadedSlide, type PptRenderer, type SlideLoaderOptions } from './slide-loader';
import { isSameSlide, SlideUrl, type SlideId } from './slide-url';
import { MySlideStateAdapter, type PptHandler } from './state-adapter';
import { StepQueue } from './step-queue';
import { SlidePreview } from './still-slide';

export interface DynamicPptOptions extends SlideLoaderOptions {
  /** A player has neither. */
  globalStateUpdater?(partial: GlobalState): void;
  pptHandler?: PptHandler;
  /** The background's address on the board's current page. Without it every slide counts as shown. */
  getShownAddress?(): string | undefined;
  /** Those who may write now. */
  getMembers?(): readonly Pick<MemberDisplayer, 'memberId' | 'information'>[];
  /** The member whose view all see: the teacher. */
  getBroadcasterId?(): number | undefined;
  /** Ms on the clock that all members share. */
  now?(): number;
  observerId: number;
  userPayload?: unknown;
  renderMode?: RenderMode;
  onPPTMediaPlay?: SlideCallbacks['onMediaPlay'];
  onPPTMediaPause?: SlideCallbacks['onMediaPause'];
}

/** A slide on a screen. */
export interface DynamicPptDelegate {
  /** Steps wait meanwhile; the view calls `resumeSteps` when it is over. */
  readonly isLoading?: boolean;
  moveSlideStep(delta: number): void;
  onSliderStateUpdate(pptState: PptState): void;
  onSliderObserverIdUpdate(userId: string): void;
  onSlideReady(): void;
  onSlideFailed(): void;
  replayPause(paused: boolean): void;
  showAnew(): void;
}

/** A member's payload is whatever he has joined with. */
function userIdOf(userPayload: unknown, observerId: number): string {
  const { userId } = (userPayload ?? {}) as { userId?: unknown };
  return ['string', 'number', 'boolean'].includes(typeof userId) ? String(userId) : String(observerId);
}

/** Keeps the slides on one displayer's screens in step with the room's global state. */
export class DynamicPptImplement {
  static readonly StateKey = '__pptState';
  readonly loader: SlideLoader;
  readonly slideStateAdapter: MySlideStateAdapter;
  readonly mediaCallbacks: SlideCallbacks;
  userId: string;
  /** Kept for the slides that come while a replay stands still. */
  isPaused = false;
  private readonly nodes = new Map<DynamicPptDelegate, SlideUrl>();
  private readonly steps = new StepQueue({
    getPage: () => this.options.getShownAddress?.(),
    tryStep: (delta) => this.tryStep(delta),
  });
  private given: PptState | undefined;
  private mediaTimes: MediaTime[] = [];
  /** The page whose slide the class has open already: a view that comes now comes late. */
  private openAddress: string | undefined;

  constructor(
    private readonly options: DynamicPptOptions,
    renderer: PptRenderer,
  ) {
    this.userId = userIdOf(options.userPayload, options.observerId);
    this.openAddress = options.getShownAddress?.();
    this.mediaCallbacks = { onMediaPlay: options.onPPTMediaPlay, onMediaPause: options.onPPTMediaPause };
    this.loader = new SlideLoader(renderer, options, {
      onSlideReady: (uuid, index) => this.nodesOf({ uuid, index }).forEach((node) => node.onSlideReady()),
      onSlideFailed: (uuid, index) => this.nodesOf({ uuid, index }).forEach((node) => node.onSlideFailed()),
    });
    this.slideStateAdapter = new MySlideStateAdapter({
      pptHandler: options.pptHandler,
      getPptState: () => this.getPptState(),
      updateSlideState: (state) => this.updateSlideState(state),
      updateMediaTime: (time) =>
        options.globalStateUpdater?.(globalStateOf({ ...time, userId: this.userId, at: this.now })),
      isShown: (slide) => this.isShown(slide),
      getWriters: () => this.getWriters(),
    });
  }

  setGlobalState(globalState: GlobalState): void {
    this.given = (globalState[DynamicPptImplement.StateKey] as PptState | null | undefined) ?? undefined;
    this.mediaTimes = mediaTimesIn(globalState);
    const state = this.getPptState();
    if (state) for (const node of this.nodesAt(state)) node.onSliderStateUpdate(state);
  }

  /** For the room's own writes: its page turns. */
  globalStateWith(partial: PptState): GlobalState {
    const { uuid = '', pageIndex: index = NaN } = partial;
    const state = this.getPptState();
    const isComing = state && this.nodesOf({ uuid, index }).length === 0;
    const before = isComing ? withFilmsAtRest(state, { uuid, index }) : state;
    return { [DynamicPptImplement.StateKey]: { ...before, ...partial } };
  }

  /** A deck is opened again, and begins anew for everybody. */
  restartDeck(uuid: string): void {
    const state = this.getPptState();
    if (state) this.updateSlideState(stateOfNewDeck(state, uuid));
  }

  moveStep(delta: number): void {
    if (this.given || this.nodes.size) this.steps.add(delta);
    else console.warn('dynamicPpt is not definde and there is no node');
  }

  /** Views call this while the screen is being drawn, which is no time to turn a page. */
  resumeSteps(): void {
    queueMicrotask(() => {
      try {
        this.steps.resume();
      } catch (error) {
        this.options.logger?.warn('steps that waited for their slide were refused:', error);
      }
    });
  }

  setDisableInteractive(disabled: boolean): void {
    this.slideStateAdapter.setDisableInteractive(disabled);
  }

  addDynamicPptDelegate(url: SlideUrl, delegate: DynamicPptDelegate): void {
    if (!this.nodes.has(delegate)) this.nodes.set(delegate, url);
    this.openAddress = this.options.getShownAddress?.();
  }

  removeDynamicPptDelegate(delegate: DynamicPptDelegate): void {
    this.nodes.delete(delegate);
    if (this.openAddress !== this.options.getShownAddress?.()) this.openAddress = undefined;
    this.resumeSteps();
  }

  updateObserverId(id: number): void {
    this.userId = userIdOf(this.options.userPayload, id);
    for (const node of this.nodes.keys()) node.onSliderObserverIdUpdate(this.userId);
  }

  replayPasue(paused: boolean): void {
    this.isPaused = paused;
    for (const node of this.nodes.keys()) node.replayPause(paused);
  }

  /** After a seek: the slides forget what they have shown, and begin as for somebody who has just come. */
  showAnew(globalState: GlobalState): void {
    this.setGlobalState(globalState);
    for (const node of this.nodes.keys()) node.showAnew();
  }

  getRenderMode(): RenderMode {
    return this.options.renderMode ?? RenderMode.Normal;
  }

  /** Which slide the shared record points at. */
  getPptState(): PptState | undefined {
    return this.given && withMediaTimes(this.given, this.mediaTimes, this.now);
  }

  /** The class was on this slide before its view was made: when this user came in, or when the board was away. */
  hasOpened(url: SlideUrl): boolean {
    return this.openAddress === url.slideUrl;
  }

  /** Nothing when the text is no slide address. */
  getSlideUrl(text: string): SlideUrl | undefined {
    return SlideUrl.parse(text);
  }

  getPptSildeDefinition(text: string): LoadedSlide | undefined {
    const url = SlideUrl.parse(text);
    return url && this.getPptStateWithSlideUrl(url);
  }

  getPptStateWithSlideUrl(url: SlideUrl): LoadedSlide | undefined {
    return this.loader.getPptStateWithSlideUrl(url);
  }

  /** A slide of this deck that is on a screen now. */
  getDrawnSlide(uuid: string): LoadedSlide | undefined {
    const url = [...this.nodes.values()].find((other) => other.uuid === uuid);
    return url && this.loader.peek(url);
  }

  /** Nothing when the text is no slide address. In a preview nothing moves or plays. */
  drawSlide(text: string, size: Size, isPreview: boolean): ReactNode {
    const url = SlideUrl.parse(text);
    const props = url && { key: text, url, size, dynamicPpt: this };
    return props && createElement(isPreview ? SlidePreview : DynamicComponent, props);
  }

  private updateSlideState(state: PptState): void {
    const before = this.getPptState();
    const after = { ...before, ...state };
    const removal = removalOfEnded(this.mediaTimes, before, after);
    this.options.globalStateUpdater?.({ ...removal, [DynamicPptImplement.StateKey]: after });
  }

  private tryStep(delta: number): boolean {
    const { options, given: pptState, slideStateAdapter: adapter } = this;
    const shown = SlideUrl.parse(options.getShownAddress?.() ?? '');
    // The steps before this one have led to a page without a slide.
    if (options.getShownAddress && !shown) {
      adapter.command(() => adapter.turnPage(delta));
      return true;
    }
    // The other screens that show the slide follow through the record: each would turn a page of its own.
    const [node] = pptState ? this.nodesAt(pptState) : this.nodes.keys();
    if (!node || node.isLoading) return false;
    adapter.command(() => node.moveSlideStep(delta));
    return true;
  }

  private get now(): number {
    return this.options.now?.() ?? Date.now();
  }

  private getWriters(): string[] | undefined {
    const { getMembers, getBroadcasterId } = this.options;
    const teacher = getBroadcasterId?.();
    const rank = ({ memberId }: { memberId: number }) => (memberId === teacher ? 0 : 1);
    return getMembers?.()
      .toSorted((a, b) => rank(a) - rank(b))
      .map(({ memberId, information }) => userIdOf(information.payload, memberId));
  }

  private isShown(slide: SlideId): boolean {
    const { options } = this;
    return !options.getShownAddress || isSameSlide(slide, SlideUrl.parse(options.getShownAddress() ?? ''));
  }

  private nodesAt({ uuid = '', pageIndex: index = NaN }: PptState): DynamicPptDelegate[] {
    return this.nodesOf({ uuid, index });
  }

  private nodesOf(slide: SlideId): DynamicPptDelegate[] {
    return [...this.nodes].filter(([, url]) => isSameSlide(url, slide)).map(([node]) => node);
  }
}

export const createDynamicPpt = (options: DynamicPptOptions, renderer: PptRenderer): DynamicPptImplement =>
  new DynamicPptImplement(options, renderer);
