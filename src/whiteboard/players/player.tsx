/*
 * Renders a film or a sound on the board, with its controls or a notice about what hinders it. The
 * mounted media element goes to `useFollower`, whose result supplies both the `view` to draw and
 * the `act` for clicks. Until there is such a result, only the element and the sign of a sound are
 * shown.
 */
import { CircleAlert, Music, VolumeX } from 'lucide-react';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { CNode, type PluginRenderProps } from '../display/index';
import { Controls, GLYPH } from './controls';
import { textsAt, type PlayerTexts } from './texts';
import { useFollower, type Following } from './use-follower';

/** What keeps the file from being heard, and the click that mends it. */
function Hindrance({ view, act, texts }: Following & { texts: PlayerTexts }) {
  // A failure goes before a refusal: if both hold, the click reloads the file.
  if (!view.hasFailed && !view.isRefused) return null;
  return (
    <button
      type="button"
      className="board-player-notice"
      onClick={() => act((follower) => (view.hasFailed ? follower.reload() : follower.allowSound()))}
    >
      {view.hasFailed ? <CircleAlert {...GLYPH} /> : <VolumeX {...GLYPH} />}
      {view.hasFailed ? texts.failed : texts.allowSound}
    </button>
  );
}

type PlayerProps = PluginRenderProps & { medium: 'video' | 'audio' };

export const Player = observer(function Player({ plugin, cnode, medium: Medium }: PlayerProps) {
  // State and not a ref, because the element exists only after the first render and its arrival
  // has to cause another one.
  const [element, setElement] = useState<HTMLMediaElement | null>(null);
  const following = useFollower(element, plugin);
  const texts = textsAt(element);
  const { src } = plugin.attributes;
  // A refused film can go on muted, so it keeps its controls beside the notice. A refused sound
  // would have nothing to offer, so the notice takes their place, as it does after any failure.
  const isHindered = following?.view.hasFailed || (following?.view.isRefused && Medium === 'audio');
  const playing = following?.view.isPlaying ? ' board-player-playing' : '';
  return (
    <CNode context={cnode} className={`board-player board-player-${Medium}${playing}`}>
      <Medium ref={setElement} src={typeof src === 'string' ? src : undefined} preload="auto" playsInline />
      {Medium === 'audio' && (
        <span className="board-player-sign">
          <Music {...GLYPH} size={22} />
        </span>
      )}
      {following && !isHindered && <Controls {...following} texts={texts} />}
      {following && <Hindrance {...following} texts={texts} />}
    </CNode>
  );
});
