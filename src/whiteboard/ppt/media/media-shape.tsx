/*
 * Lays a media element over a picture and turns hovering and clicks into playback. usePlayback
 * gives the refs and the view: what is drawn follows the view, and what the user does goes to the
 * playback object. Hovering sets the place of the control bar, which is drawn in the controller
 * host if there is one, otherwise inside the shape.
 */
import { useState, type CSSProperties, type MouseEvent, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { HtmlPicture } from '../../display/index';
import { useSlide, useSlideMedia } from '../slide-context';
import { EVENT_SOURCE, iconURL, MediaController, nameAt, placeController } from './media-controller';
import type { MediaRef } from './media-ref';
import { usePlayback } from './use-playback';

interface Props {
  shapeId: string;
  mediaRef: MediaRef;
  /** The picture: a sound's icon, or what a film shows before it runs. */
  children?: ReactNode;
}

/** A picture with a sound or a film. It fills its frame. On a still slide it is the picture alone. */
export function MediaShape({ shapeId, mediaRef, children }: Props): ReactNode {
  const { disableAnimation } = useSlide();
  // Held in a constant so that the check below narrows its type to the string that Playable
  // requires.
  const { resURL } = mediaRef;
  // The hooks of playback live in Playable, so this early return skips none of them.
  if (disableAnimation || !resURL) return children;
  return (
    <Playable shapeId={shapeId} mediaRef={{ ...mediaRef, resURL }}>
      {children}
    </Playable>
  );
}

function Playable(props: Props & { mediaRef: { resURL: string } }): ReactNode {
  const { shapeId, mediaRef } = props;
  const { data, slideRef } = useSlide();
  const { controllerHost } = useSlideMedia();
  const { elementRef, playbackRef, view } = usePlayback(shapeId, mediaRef);
  // Unset means that the bar is hidden.
  const [place, setPlace] = useState<CSSProperties>();
  const [badge, setBadge] = useState<Element | null>(null);

  // Mouseover comes again for each child that the pointer enters, so a bar that has its place
  // keeps it until the pointer leaves. A portal stays in React's tree, so moving onto the bar
  // doesn't count as leaving.
  const showController = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    if (place || !slideRef.current) return;
    setPlace(controllerHost ? placeController(currentTarget, slideRef.current) : IN_PLACE);
  };
  // LocalPlayer listens for the same click on the document in the capture phase, so it has asked
  // for a new start before this runs. The view here is still that of the last render.
  const onClick = (event: MouseEvent) => {
    // The click that the browser has waited for must not also pause the film for everybody.
    if (view.refused) return event.stopPropagation();
    // The click of a trigger belongs to its sequence. If that toggles the film, toggling here too
    // would undo it.
    if (data.animations.sequences.has(shapeId)) return;
    if (view.playing) playbackRef.current?.onPauseClick();
    else playbackRef.current?.onPlayClick();
  };

  // The bar stops its clicks before they reach onClick above, so its play button needs its own
  // check for a refusal.
  const controller = (
    <MediaController
      {...view}
      display={!!place}
      style={place ?? {}}
      startTime={mediaRef.startTime}
      endTime={mediaRef.endTime}
      resourceLoader={data.resourceLoader}
      onPlayClick={() => view.refused || playbackRef.current?.onPlayClick()}
      onPauseClick={() => playbackRef.current?.onPauseClick()}
      onSeekClick={(time) => playbackRef.current?.onSeekClick(time)}
    />
  );
  // Until then the film is transparent and the picture shows through. A film paused at 3 seconds
  // stays visible; one paused at its start trim doesn't.
  const begun = view.playing || view.currentTime > (mediaRef.startTime ?? 0) + FIRST_FRAME;
  return (
    <div
      className={EVENT_SOURCE}
      style={FILL}
      onClick={onClick}
      onMouseOver={showController}
      onMouseLeave={() => setPlace(undefined)}
    >
      {props.children}
      {mediaRef.mediaType === 'video' ? (
        <video ref={elementRef} playsInline preload="metadata" style={begun ? FILM : WAITING} />
      ) : (
        <audio ref={elementRef} preload="metadata" />
      )}
      {view.refused && (
        <span ref={setBadge} style={BADGE}>
          <HtmlPicture
            alt={nameAt(badge, 'play')}
            height={20}
            address={() => iconURL('play', data.resourceLoader)}
          />
        </span>
      )}
      {controllerHost ? createPortal(controller, controllerHost) : controller}
    </div>
  );
}

/** Seconds. A player that stands nearer to its start than this hasn't run. */
const FIRST_FRAME = 0.01;

const FILL: CSSProperties = { position: 'absolute', left: 0, top: 0, width: '100%', height: '100%' };
const FILM: CSSProperties = { ...FILL, objectFit: 'fill' };
/**
 * Opacity, unlike display none, leaves the film in the layout and open to clicks.
 */
const WAITING: CSSProperties = { ...FILM, opacity: 0 };
/**
 * Also serves as the sign that the bar is shown, so it must be an object even though it measures
 * nothing.
 */
const IN_PLACE: CSSProperties = { left: 0, bottom: 0 };
const BADGE: CSSProperties = {
  position: 'absolute',
  inset: 0,
  display: 'grid',
  placeItems: 'center',
  width: 50,
  height: 50,
  margin: 'auto',
  borderRadius: '50%',
  background: '#FFFFFF',
  boxShadow: '0 2px 10px rgb(0 0 0 / 30%)',
};
