import { DisplayerImplement } from '../displayer/displayer';
import { isRoom } from '../room';
import type { PlayerImplement } from './player';

/** Without the player's class, which only a page that replays loads. */
export const isPlayer = (value: unknown): value is PlayerImplement =>
  value instanceof DisplayerImplement && !isRoom(value);
