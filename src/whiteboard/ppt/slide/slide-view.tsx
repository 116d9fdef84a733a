/*
 * Puts a slide's shapes inside two React contexts, a memoized inner one for what stays fixed and
 * an outer one for sounds and films. The steps go down through AnimationProvider, whose render
 * callback hands back the animation context that the inner part needs. The Slide instance is the
 * way back up: shapes and players call its functions, and what it writes returns later as new
 * props.
 */
import { useMemo, useRef, useState, type CSSProperties, type ReactNode } from 'react';
import { AnimationProvider, type AnimeContext, type SequenceSteps } from '../animation';
import type { SlideData } from '../document';
import { EffectSounds } from '../media';
import { SlideLayers } from '../shapes/slide-layers';
import { MediaSurroundingsContext, SlideSurroundingsContext, type MediaSurroundings } from '../slide-context';
import type { Slide } from './slide';

type MediaProps = 'mediaStates' | 'mediaSlideActionUserIds' | 'userId' | 'pausing';

interface Props extends Pick<MediaSurroundings, MediaProps> {
  slide: Slide;
  data: SlideData;
  steps: SequenceSteps;
  /**
   * Slide passes this only when the opening step is still to be seen: with steps of main 1 it
   * holds main 0, so there is a change to play.
   */
  stepsOnArrival?: SequenceSteps;
  disableAnimation: boolean;
  hasControllerHost: boolean;
  className?: string;
}

const CONTROLLER_HOST: CSSProperties = { position: 'absolute', left: 0, top: 0, zIndex: 1000 };

export function SlideView(props: Props): ReactNode {
  return (
    <AnimationProvider
      slideAnimations={props.data.animations}
      sequenceSteps={props.steps}
      stepsOnArrival={props.stepsOnArrival}
      disableAnimation={props.disableAnimation}
      renderChildren={(animeContext) => <Surrounded {...props} animeContext={animeContext} />}
    />
  );
}

function Surrounded(props: Props & { animeContext: AnimeContext }): ReactNode {
  const { slide, data, animeContext, disableAnimation, hasControllerHost, className } = props;
  const { mediaStates, mediaSlideActionUserIds, userId, pausing } = props;
  const slideRef = useRef<HTMLDivElement>(null);
  // State and not a ref: the element exists only after the first commit, and setting it renders
  // again so that the media context carries it.
  const [controllerHost, setControllerHost] = useState<HTMLElement | null>(null);

  // The shapes are drawn once. After that each redraws itself, when it moves or its film goes on.
  const shapes = useMemo(() => {
    const { onEventSourceClick, onHyperLinkClick } = slide;
    const clicks = { onEventSourceClick, onHyperLinkClick };
    const id = `pennet-media-controller-portal-${data.uuid}`;
    return (
      <SlideSurroundingsContext value={{ data, slideRef, animeContext, disableAnimation, ...clicks }}>
        <SlideLayers data={data} className={className} slideRef={slideRef}>
          {hasControllerHost && <div id={id} ref={setControllerHost} style={CONTROLLER_HOST} />}
        </SlideLayers>
        <EffectSounds />
      </SlideSurroundingsContext>
    );
  }, [slide, data, animeContext, disableAnimation, hasControllerHost, className]);

  // These can be taken off the instance because Slide defines them as arrow fields; an ordinary
  // method would lose its `this` here.
  const { originOfStep, getWriters, setMediaState, onMediaPlay, onMediaPause, onMediaPlayError } = slide;
  const media: MediaSurroundings = {
    mediaStates,
    mediaSlideActionUserIds,
    userId,
    pausing,
    controllerHost,
    getWriters,
    originOfStep,
    onMediaChange: setMediaState,
    onMediaPlay,
    onMediaPause,
    onMediaPlayError,
  };
  // A film's time makes a new context value, but `shapes` is the same element, so React redraws
  // only the readers of the media context.
  return <MediaSurroundingsContext value={media}>{shapes}</MediaSurroundingsContext>;
}
