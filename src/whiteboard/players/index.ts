import { createElement } from 'react';
import type { Plugin } from '../display/index';
import { Player } from './player';

/** The controls are the player's own. A press beside them selects it, moves it or draws over it. */
const isForControls = ({ target }: Event): boolean =>
  target instanceof Element && target.closest('.board-player :is(button, input)') !== null;

const playerOf = (kind: string, medium: 'video' | 'audio'): Plugin => ({
  kind,
  render: (props) => createElement(Player, { ...props, medium }),
  willInterruptEvent: (_instance, event) => isForControls(event),
});

/**
 * A film and a sound on the board, from the attribute `src`. Whoever has `{ identity: 'host' }` as the
 * plugin's context plays them for everybody.
 */
export const videoPlugin2 = playerOf('video2', 'video');
export const audioPlugin2 = playerOf('audio2', 'audio');
