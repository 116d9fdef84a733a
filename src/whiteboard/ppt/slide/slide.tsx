import { Component, type ReactNode } from 'react';
import { mainSequenceEventSourceId as MAIN, type SequenceSteps } from '../animation';
import type { SlideData } from '../document';
import { tellsTime, turnToLead, type MediaState, type MediaType, type SharedMedia } from '../media';
import type { StepOrigin } from '../slide-context';
import { lastStepEdit, mediaEdit, stepsEdit, type Edit } from './edits';
import {
  RenderMode,
  sharedMediaIn,
  type PptState,
  type SlideCallbacks,
  type SlideStateAdapter,
} from './ppt-state';
import { SlideRecord } from './slide-record';
import { SlideView } from './slide-view';

/** Ms that a trigger's sequence rests at 0 before it plays its first step again. */
const REWIND_PAUSE = 80;

export interface SlideProps {
  /** It must stay the same: another slide needs another `Slide`. */
  data: SlideData;
  pptState?: PptState;
  stateAdapter: SlideStateAdapter;
  renderMode?: RenderMode;
  /** Needed to control sounds and films. */
  userId?: string;
  /** The others have been on this slide for a while: its opening step is theirs, not this screen's. */
  comesLate?: boolean;
  /** The host holds everything still, as in a paused replay. */
  pausing?: boolean;
  disableAnimation?: boolean;
  callbacks?: SlideCallbacks;
  className?: string;
}

/** Draws one slide at the steps of the shared record, and writes there what its user does. */
export class Slide extends Component<SlideProps, { failed: boolean }> {
  override state = { failed: false };
  private readonly record = new SlideRecord(this.props.data, this.props.pptState);
  private drawnSteps = this.record.steps;
  private readonly rewinds = new Map<string, ReturnType<typeof setTimeout>>();

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown): void {
    const { data, userId } = this.props;
    console.error('catched error: ', error);
    const where = `catched ppt: ${data.uuid}, index: ${data.index}, user: ${userId}`;
    data.logger?.error(`${where} render error : `, error);
  }

  override componentDidMount(): void {
    if (this.record.openedFromZero && !this.isStill)
      this.tryToWrite(stepsEdit(this.props.data, this.record.steps));
  }

  override componentDidUpdate(): void {
    const [before, now] = [this.drawnSteps, this.record.steps];
    this.drawnSteps = now;
    // A deck that begins anew has no steps at all, and nobody has clicked.
    const stored = this.record.mirror[this.record.key]?.sequenceSteps;
    const reset = Object.keys(before).find((id) => id !== MAIN && before[id] && stored?.[id] === 0);
    if (!reset || this.props.renderMode === RenderMode.Preview) return;
    clearTimeout(this.rewinds.get(reset));
    this.rewinds.set(
      reset,
      setTimeout(() => this.rewind(reset), REWIND_PAUSE),
    );
  }

  override componentWillUnmount(): void {
    for (const timer of this.rewinds.values()) clearTimeout(timer);
  }

  /** The next (+1) or the previous (-1) step; past either end it turns the page. */
  changeStep(delta: number): void {
    const { data, stateAdapter } = this.props;
    const steps = this.record.latestSteps;
    const from = steps[MAIN];
    const to = (from ?? 0) + delta;
    if (to < 0) {
      this.setPrevPageToLastStep();
      stateAdapter.onPageToPrev?.();
    } else if (to > (data.animations.sequenceAnimesCounts[MAIN] ?? 0)) {
      this.setDisableAutoPlay(false);
      stateAdapter.onPageToNext?.();
    } else if (from !== undefined) {
      this.record.noteClick(MAIN);
      this.write(stepsEdit(data, { ...steps, [MAIN]: to }, from === 1 && to === 0));
    }
  }

  setPrevPageToLastStep(): void {
    const { uuid, index } = this.props.data;
    if (index > 0) this.write(lastStepEdit({ uuid, index: index - 1 }, this.record.latest));
  }

  setDisableAutoPlay(flag: boolean): void {
    this.write(stepsEdit(this.props.data, this.record.latestSteps, flag));
  }

  composeSlideStateIntoPPTState(steps: SequenceSteps, disableAutoPlay?: boolean): PptState {
    return stepsEdit(this.props.data, steps, disableAutoPlay).applyTo(this.record.latest);
  }

  sequenceStep(): SequenceSteps {
    return this.record.steps;
  }

  originOfStep = (id: string): StepOrigin => {
    const origin = this.record.originOfStep(id);
    return origin === 'arrival' && this.props.comesLate ? 'elsewhere' : origin;
  };

  getWriters = () => this.props.stateAdapter.getWriters?.();

  onEventSourceClick = (id: string): void => {
    const { data } = this.props;
    const steps = this.record.latestSteps;
    const step = steps[id];
    if (step === undefined) return;
    const wraps = id !== MAIN && step >= (data.animations.sequenceAnimesCounts[id] ?? 0);
    this.record.noteClick(id);
    this.tryToWrite(stepsEdit(data, { ...steps, [id]: wraps ? 0 : step + 1 }));
  };

  onHyperLinkClick = (relationshipId: string): void => {
    const { data, stateAdapter } = this.props;
    const target = data.slideRefIndex[relationshipId] ?? '';
    const name = target.slice(target.lastIndexOf('/') + 1);
    const number = name.endsWith('.xml') && /slide(\d+)/.exec(name)?.[1];
    if (number) stateAdapter.onPageJumpTo?.(data.uuid, Number(number));
  };

  setMediaState = (mediaState: MediaState, shapeId: string): void => {
    const { data, stateAdapter, userId } = this.props;
    const edit = mediaEdit(data, shapeId, mediaState, userId);
    const runsOn = mediaState.playing && tellsTime(this.sharedMedia(shapeId), userId);
    if (!runsOn || !stateAdapter.setMediaTime) return this.tryToWrite(edit);
    this.tryToWrite(edit, () =>
      stateAdapter.setMediaTime!(data.uuid, data.index, shapeId, mediaState.currentTime),
    );
  };

  onMediaPlay = (shapeId: string, mediaType: MediaType): void => {
    window.postMessage({ shapeId, mediaType, action: 'play' }, '*');
    this.props.callbacks?.onMediaPlay?.(shapeId, mediaType);
  };

  onMediaPause = (shapeId: string, mediaType: MediaType, currentTime?: number): void => {
    const media = this.sharedMedia(shapeId);
    const { userId } = this.props;
    // Whose player told the time may have gone.
    const leads = userId !== undefined && turnToLead(media, userId, this.getWriters()) === 0;
    if (leads && media.state?.playing && currentTime !== undefined)
      this.setMediaState({ playing: false, currentTime }, shapeId);
    window.postMessage({ shapeId, mediaType, action: 'pause' }, '*');
    this.props.callbacks?.onMediaPause?.(shapeId, mediaType);
  };

  onMediaPlayError = (shapeId: string, mediaType: MediaType, error: unknown): void => {
    this.props.callbacks?.onMediaPlayError?.(shapeId, mediaType, error);
  };

  override render(): ReactNode {
    const { data, pptState, renderMode, userId, pausing = false, className } = this.props;
    // Here and not after the update: the effects of the shapes below already ask whose step it is.
    this.record.receive(pptState);
    if (this.state.failed) return null;
    const { mirror, key, playsOpening } = this.record;
    const steps = this.sequenceStep();
    return (
      <SlideView
        {...{ data, steps, userId, pausing, className }}
        slide={this}
        stepsOnArrival={playsOpening ? { ...steps, [MAIN]: 0 } : undefined}
        disableAnimation={this.isStill}
        hasControllerHost={renderMode === RenderMode.Normal}
        mediaStates={mirror.mediaStates?.[key]}
        mediaSlideActionUserIds={mirror.mediaActionUserIds?.[key]}
      />
    );
  }

  private get isStill(): boolean {
    return !!this.props.disableAnimation || this.props.renderMode === RenderMode.Preview;
  }

  private sharedMedia(shapeId: string): SharedMedia {
    return sharedMediaIn(this.record.latest, this.record.key, shapeId);
  }

  /** Every screen tries this; the first that may write does it. */
  private rewind(id: string): void {
    const steps = this.record.latestSteps;
    if (steps[id] === 0) this.tryToWrite(stepsEdit(this.props.data, { ...steps, [id]: 1 }));
  }

  private write(edit: Edit, publish?: () => void): void {
    const { data, stateAdapter } = this.props;
    this.record.write(edit, publish ?? ((state) => stateAdapter.setState(data.uuid, edit.index, state)));
  }

  /** For timers and handlers, which have no caller to tell that the host has refused. */
  private tryToWrite(edit: Edit, publish?: () => void): void {
    try {
      this.write(edit, publish);
    } catch (error) {
      this.props.data.logger?.warn('the slide state was not written: ', error);
    }
  }
}
