/*
 * Draws the control bar of a sound or a film and computes its place, its time text and its labels.
 * The bar keeps no playback state: time and playing come in as props, and presses go out through
 * the callbacks. Inside, times count from the start trim; the seek callback gets seconds of the
 * file again. The bar's size is used both to draw it and to keep it inside the slide.
 */
import { useState, type CSSProperties, type PointerEvent, type ReactNode, type SyntheticEvent } from 'react';
import { hosts } from '../../../wire/settings';
import { HtmlPicture, speaksChinese } from '../../display/index';
import type { ResourceLoader } from '../document';
import { clamp } from '../style';

/** Px of the slide. */
const WIDTH = 300;
const HEIGHT = 50;

/** The board lets the pointer through to elements of this class only. */
export const EVENT_SOURCE = 'ppt-event-source';

interface Props {
  display: boolean;
  style: CSSProperties;
  playing: boolean;
  /** Seconds of the file. The bar shows only what lies between the trims. */
  currentTime: number;
  /**
   * While this is 0 the bar shows 00:00/00:00 and ignores seeks.
   */
  duration: number;
  startTime?: number;
  endTime?: number;
  resourceLoader: ResourceLoader;
  onPlayClick(): void;
  onPauseClick(): void;
  /**
   * Gets seconds of the file, so the start trim is already added.
   */
  onSeekClick(time: number): void;
}

export function formatTime(seconds = 0): string {
  // The `|| 0` catches NaN, and the maximum catches negatives. Minutes have no upper limit: 6000
  // seconds give 100:00.
  const twoDigits = (value: number) => String(Math.max(0, Math.floor(value) || 0)).padStart(2, '0');
  return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

export const iconURL = (name: 'play' | 'pause', loader: ResourceLoader) =>
  loader.replaceProtocolByresourceScheme(`${hosts.conversionCdn}/publicFiles/icon/${name}.png`);

/** On the bottom left corner of the media, and inside the slide. In the slide's own pixels. */
export function placeController(media: Element, slide: HTMLElement): { left: number; top: number } {
  const [inner, outer] = [media.getBoundingClientRect(), slide.getBoundingClientRect()];
  // Both rectangles are in screen pixels, offsetWidth isn't scaled: a slide 960 wide that is drawn
  // 480 wide gives 0.5. A slide without layout gives 0 or NaN, and 1 takes their place.
  const scale = outer.width / slide.offsetWidth || 1;
  return {
    left: clamp((inner.left - outer.left) / scale, 0, outer.width / scale - WIDTH),
    top: clamp((inner.bottom - outer.top) / scale - HEIGHT, 0, outer.height / scale - HEIGHT),
  };
}

/** The English names stand in the code. */
const CHINESE = { play: '播放', pause: '暂停', seek: '播放进度' };

export const nameAt = (element: Element | null, control: keyof typeof CHINESE): string =>
  speaksChinese(element) ? CHINESE[control] : control;

/** In React's tree the bar lies inside its shape, whose click may be a trigger. */
const keep = (event: SyntheticEvent) => event.stopPropagation();

export function MediaController(props: Props): ReactNode {
  const { playing, startTime = 0, endTime = 0 } = props;
  const [bar, setBar] = useState<Element | null>(null);
  if (!props.display) return null;
  // A file of 10 seconds with 3 and 6.5 trimmed off leaves 0.5; at 3.25 of the file the bar stands
  // at 0.25.
  const total = Math.max(0, props.duration - startTime - endTime);
  const current = clamp(props.currentTime - startTime, 0, total);
  // It seeks on the press, without dragging. The rectangle is the slider's, whichever child was
  // hit: the middle of an untrimmed file of 10 seconds gives 5.
  const seek = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    if (total > 0) props.onSeekClick(startTime + clamp((clientX - left) / width, 0, 1) * total);
  };
  // Names what a press will do, not what the player is doing; icon and label both follow it.
  const action = playing ? 'pause' : 'play';
  return (
    <div ref={setBar} className={EVENT_SOURCE} style={{ ...BAR, ...props.style }} onClick={keep}>
      <button
        type="button"
        aria-label={nameAt(bar, action)}
        className={EVENT_SOURCE}
        style={BUTTON}
        onClick={() => (playing ? props.onPauseClick() : props.onPlayClick())}
      >
        <HtmlPicture draggable={false} height={20} address={() => iconURL(action, props.resourceLoader)} />
      </button>
      <span style={TIME}>{`${formatTime(current)}/${formatTime(total)}`}</span>
      <div
        role="slider"
        aria-label={nameAt(bar, 'seek')}
        aria-valuemax={Math.floor(total)}
        aria-valuenow={Math.floor(current)}
        className={EVENT_SOURCE}
        style={SEEK}
        onPointerDown={seek}
      >
        <div style={TRACK}>
          <div style={{ ...PLAYED, width: `${total > 0 ? (100 * current) / total : 0}%` }} />
        </div>
      </div>
    </div>
  );
}

const ROW: CSSProperties = { display: 'flex', alignItems: 'center' };
/**
 * With border-box the padding counts within WIDTH, which placeController relies on.
 */
const BAR: CSSProperties = {
  ...ROW,
  position: 'absolute',
  boxSizing: 'border-box',
  width: WIDTH,
  height: HEIGHT,
  padding: '0 22px 0 8px',
  borderRadius: 50,
  background: '#FFFFFF',
  boxShadow: '0 0 0 1px rgb(0 0 0 / 6%), 0 2px 10px rgb(0 0 0 / 22%)',
  cursor: 'default',
  userSelect: 'none',
};
const BUTTON: CSSProperties = {
  ...ROW,
  justifyContent: 'center',
  flex: 'none',
  width: 40,
  height: 40,
  padding: 0,
  border: 'none',
  borderRadius: '50%',
  background: 'none',
  cursor: 'pointer',
};
/**
 * The fixed width and the equal digits keep the slider from shifting as the time runs.
 */
const TIME: CSSProperties = {
  flex: 'none',
  width: 100,
  color: '#4F4F4F',
  font: '14px/1 system-ui, sans-serif',
  fontVariantNumeric: 'tabular-nums',
  whiteSpace: 'nowrap',
};
/**
 * Gets the 130 px that padding, button and time leave of 300. It is higher than the track, so that
 * it is easier to hit.
 */
const SEEK: CSSProperties = { ...ROW, flex: 1, height: 40, cursor: 'pointer' };
const TRACK: CSSProperties = {
  flex: 1,
  height: 10,
  overflow: 'hidden',
  borderRadius: 5,
  background: '#D9D9D9',
};
const PLAYED: CSSProperties = { height: '100%', background: '#4F4F4F' };
