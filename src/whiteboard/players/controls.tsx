/*
 * Draws a player's buttons and its position slider. What they show comes from `view`, and what is
 * pressed goes back through `act`, which lends the follower to a callback; the media element isn't
 * touched here. The only state is `held`, the knob's place during a drag, which keeps playback
 * from pulling the knob away meanwhile.
 */
import { Pause, Play, Volume2, VolumeX } from 'lucide-react';
import { useState, type CSSProperties } from 'react';
import type { PlayerTexts } from './texts';
import type { Following } from './use-follower';

/**
 * Hidden from screen readers, as the buttons with these icons have a label or text of their own.
 */
export const GLYPH = { size: 18, strokeWidth: 1.75, 'aria-hidden': true };

/**
 * Rounds down to whole seconds and has no hours: 125.7 gives 2:05, and 3725 gives 62:05.
 */
const clockText = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

type ControlsProps = Following & { texts: PlayerTexts };

/** The class jumps once, to where the knob is let go. */
function Position({ view, act, texts }: ControlsProps) {
  const [held, setHeld] = useState<number>();
  const position = held ?? view.position;
  // With nothing held, `onChange` calls this directly, so a change by keyboard seeks at once.
  const seek = (to: number) => act((follower) => follower.seek(to));
  const letGo = () => {
    // After a cancelled press nothing is held, and a release then seeks nowhere.
    if (held !== undefined) seek(held);
    setHeld(undefined);
  };
  // While the duration is 0 the slider is disabled and `--played` is 0, which avoids dividing by
  // zero. At 30 of 120 seconds it is 0.25.
  return (
    <>
      <input
        type="range"
        aria-label={texts.position}
        aria-valuetext={clockText(position)}
        max={view.duration}
        step="any"
        value={position}
        disabled={!view.mayControl || !view.duration}
        style={{ '--played': view.duration && position / view.duration } as CSSProperties}
        onPointerDown={() => setHeld(position)}
        onPointerUp={letGo}
        onPointerCancel={() => setHeld(undefined)}
        onChange={({ target }) => (held === undefined ? seek : setHeld)(target.valueAsNumber)}
      />
      <span className="board-player-time">
        {clockText(position)} / {clockText(view.duration)}
      </span>
    </>
  );
}

/** The host plays, pauses and seeks. Guests see where the file is, and have their own sound. */
export function Controls(props: ControlsProps) {
  const { view, act, texts } = props;
  const toggle = view.isPlaying ? texts.pause : texts.play;
  const sound = view.isMuted ? texts.unmute : texts.mute;
  return (
    <div className="board-player-controls">
      {view.mayControl && (
        <button
          type="button"
          className="board-player-toggle"
          aria-label={toggle}
          title={toggle}
          onClick={() => act((follower) => follower.toggle())}
        >
          {view.isPlaying ? <Pause {...GLYPH} /> : <Play {...GLYPH} />}
        </button>
      )}
      <Position {...props} />
      <button
        type="button"
        aria-label={sound}
        title={sound}
        onClick={() => act((follower) => follower.toggleSound())}
      >
        {view.isMuted ? <VolumeX {...GLYPH} /> : <Volume2 {...GLYPH} />}
      </button>
    </div>
  );
}
