import { type ComponentProps, useEffect, useMemo, useRef } from 'react';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';
import { transI18n } from '../i18n/translator';
import type { TileEvents, TileUser } from './tile-props';
import { logPrivateChat } from './TileTools';
import { useStrip } from './useStrip';
import { VideoPlayer, type VideoPlayerProps } from './VideoPlayer';

export interface VideoMarqueeListProps extends TileEvents, Omit<ComponentProps<'div'>, 'children'> {
  /** One tile each, in this order. */
  videoStreamList?: VideoPlayerProps[];
  hideStars?: boolean;
}

/** The same functions for as long as the row is there: a caller's new ones don't draw the tiles again. */
function useLastingEvents(events: TileEvents): TileEvents {
  const latest = useRef(events);
  useEffect(() => {
    latest.current = events;
  });
  return useMemo(() => {
    const call = (name: keyof TileEvents) => (uid: TileUser) => latest.current[name]?.(uid);
    return {
      onCameraClick: call('onCameraClick'),
      onMicClick: call('onMicClick'),
      onOffPodiumClick: call('onOffPodiumClick'),
      onWhiteboardClick: call('onWhiteboardClick'),
      onSendStar: call('onSendStar'),
      onPrivateChat: call('onPrivateChat'),
    };
  }, []);
}

/** Tiles in a row. What doesn't fit is reached by scrolling. */
export function VideoMarqueeList({
  videoStreamList = [],
  hideStars,
  onCameraClick,
  onMicClick,
  onOffPodiumClick,
  onWhiteboardClick,
  onSendStar,
  onPrivateChat = logPrivateChat,
  className,
  ...rest
}: VideoMarqueeListProps) {
  const events = useLastingEvents({
    onCameraClick,
    onMicClick,
    onOffPodiumClick,
    onWhiteboardClick,
    onSendStar,
    onPrivateChat,
  });
  const { strip, isOverflowing, measure, move } = useStrip();
  const count = videoStreamList.length;
  useEffect(measure, [measure, count]);
  const labels = { backward: transI18n('tile.previous'), forward: transI18n('tile.next') };
  const button = (type: 'backward' | 'forward', items: number) => (
    <button
      type="button"
      className={`video-strip-button video-strip-${type}`}
      style={{ visibility: isOverflowing ? 'visible' : 'hidden' }}
      title={labels[type]}
      aria-label={labels[type]}
      onClick={() => move(items)}
    >
      <Icon type={type} size={20} fillsBox />
    </button>
  );
  return (
    <div {...rest} className={classNames('video-marquee-list', className)}>
      {button('backward', -1)}
      <div ref={strip} className="video-strip">
        {videoStreamList.map((stream, index) => (
          <div key={stream.uid || index} className="video-item">
            <VideoPlayer {...stream} hideStars={hideStars} {...events} />
          </div>
        ))}
      </div>
      {button('forward', 1)}
    </div>
  );
}
