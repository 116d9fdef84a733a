/*
 * Shows one slide of a deck and keeps it supplied with what the bridge shares: the record, the
 * user's id and whether a replay is paused. On mounting, the view registers with the bridge and
 * asks for its slide; until that comes, another drawn slide of the same deck may stand in. News
 * from the bridge goes into the component's state and reaches the slide as props, while steps go
 * straight to the drawn slide through a ref. Steps that come too early wait in the bridge until
 * loading ends here.
 */
import { Component, createRef, type ReactNode } from 'react';
import { MissingFile } from '../../../base/missing-files';
import type { Size } from '../../primitives';
import { MissingPage } from '../missing-page';
import type { PptState, Slide } from '../slide';
import type { DynamicPptDelegate, DynamicPptImplement } from './dynamic-ppt';
import { Sheet } from './sheet';
import type { LoadedSlide } from './slide-loader';
import type { SlideUrl } from './slide-url';
import { StillSlide } from './still-slide';

/** Ms that the slide before stays while this one loads. Any longer, and it would pass for this page. */
const STAND_IN_MS = 1000;

/**
 * One shared object, so that a slide without a record gets the same `pptState` reference at each
 * render.
 */
const NO_STATE: PptState = Object.freeze({});

export interface DynamicComponentProps {
  /** It must name the same slide throughout. */
  url: SlideUrl;
  dynamicPpt: DynamicPptImplement;
  size: Size;
}

interface State {
  slide: LoadedSlide | undefined;
  /** Keeps a page turn from flashing white. */
  standIn: LoadedSlide | undefined;
  hasFailed: boolean;
  pptState: PptState | undefined;
  /**
   * The bridge's `userId`: the id from the user's payload if that is usable, else the observer's
   * number as text.
   */
  observerId: string;
  isPaused: boolean;
  /** How often the slide was begun anew. */
  showing: number;
}

/**
 * A failed slide counts as done loading, which lets waiting steps through to turn the page.
 */
const isLoading = ({ slide, hasFailed }: State) => !slide && !hasFailed;

const sharedBy = (bridge: DynamicPptImplement) => ({
  pptState: bridge.getPptState(),
  observerId: bridge.userId,
  isPaused: bridge.isPaused,
});

/** The slide of a page on a live screen. */
export class DynamicComponent extends Component<DynamicComponentProps, State> implements DynamicPptDelegate {
  private readonly drawn = createRef<Slide>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly missing = new MissingFile(() => this.askForSlide());
  /**
   * Must be read before `componentDidMount`: registering there sets the bridge's open address to
   * the page now shown, and `hasOpened` would then be true for a view that has only just come with
   * its page.
   */
  private readonly comesLate = this.props.dynamicPpt.hasOpened(this.props.url);

  constructor(props: DynamicComponentProps) {
    super(props);
    const { dynamicPpt, url } = props;
    const slide = dynamicPpt.loader.peek(url);
    // React builds this view before it unmounts the one it replaces, so the slide before is still
    // among the bridge's nodes here; by `componentDidMount` it would be gone.
    const standIn = slide ? undefined : dynamicPpt.getDrawnSlide(url.uuid);
    this.state = { slide, standIn, hasFailed: false, showing: 0, ...sharedBy(dynamicPpt) };
  }

  override componentDidMount(): void {
    const { dynamicPpt, url } = this.props;
    // Registered before asking, so that the loader's answer finds this view among the bridge's
    // nodes.
    dynamicPpt.addDynamicPptDelegate(url, this);
    if (this.state.standIn) this.timer = setTimeout(() => this.dropStandIn(), STAND_IN_MS);
    this.askForSlide();
    dynamicPpt.resumeSteps();
  }

  override componentDidUpdate(_props: DynamicComponentProps, before: State): void {
    if (isLoading(before) && !this.isLoading) this.props.dynamicPpt.resumeSteps();
  }

  override componentWillUnmount(): void {
    clearTimeout(this.timer);
    this.missing.forget();
    this.props.dynamicPpt.removeDynamicPptDelegate(this);
  }

  get isLoading(): boolean {
    return isLoading(this.state);
  }

  /** A page that is missing has no steps, and must not hold up the lesson. */
  moveSlideStep(delta: number): void {
    if (this.state.hasFailed) this.props.dynamicPpt.slideStateAdapter.turnPage(delta);
    else this.drawn.current?.changeStep(delta);
  }

  onSliderStateUpdate(pptState: PptState): void {
    this.setState({ pptState });
  }

  onSliderObserverIdUpdate(observerId: string): void {
    this.setState({ observerId });
  }

  replayPause(isPaused: boolean): void {
    this.setState({ isPaused });
  }

  showAnew(): void {
    // A new `key` makes React discard the mounted slide and build another. The updater form counts
    // two calls in one batch as two.
    this.setState(({ showing }, { dynamicPpt }) => ({ showing: showing + 1, ...sharedBy(dynamicPpt) }));
  }

  onSlideReady(): void {
    if (!this.state.slide) this.askForSlide();
  }

  onSlideFailed(): void {
    // A slide once held stays, even if a failure is reported later.
    if (this.state.slide) return;
    this.setState({ hasFailed: true, standIn: undefined });
    this.missing.failed();
  }

  override render(): ReactNode {
    const { slide, standIn, hasFailed, pptState } = this.state;
    return (
      <Sheet size={this.props.size} data={(slide ?? standIn)?.data}>
        {slide && this.renderSlide(slide)}
        {standIn && <StillSlide slide={standIn} pptState={pptState} />}
        {hasFailed && <MissingPage />}
      </Sheet>
    );
  }

  private renderSlide(slide: LoadedSlide): ReactNode {
    const { dynamicPpt } = this.props;
    const { pptState = NO_STATE, observerId, isPaused, showing } = this.state;
    return (
      <slide.Slide
        key={showing}
        ref={this.drawn}
        data={slide.data}
        renderMode={dynamicPpt.getRenderMode()}
        userId={observerId}
        pptState={pptState}
        stateAdapter={dynamicPpt.slideStateAdapter}
        pausing={isPaused}
        comesLate={this.comesLate}
        callbacks={dynamicPpt.mediaCallbacks}
      />
    );
  }

  /** What is shared is read anew: it may have changed before the bridge knew of this view. */
  private askForSlide(): void {
    const { dynamicPpt, url } = this.props;
    const slide = this.state.slide ?? dynamicPpt.getPptStateWithSlideUrl(url);
    if (!slide) return;
    clearTimeout(this.timer);
    this.missing.forget();
    this.setState({ slide, standIn: undefined, hasFailed: false, ...sharedBy(dynamicPpt) });
    dynamicPpt.loader.loadNeighbours(url);
  }

  private dropStandIn(): void {
    this.setState({ standIn: undefined });
  }
}
