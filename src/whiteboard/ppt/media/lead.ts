import type { MediaState } from './media-ref';

/** A sound or a film, as all who see it agree on it. */
export interface SharedMedia {
  state?: MediaState;
  /** Who acted on it last. */
  actorId?: string;
}

/** While it plays, its actor's player tells the time. */
export const tellsTime = ({ state, actorId }: SharedMedia, userId: string | undefined): boolean =>
  userId !== undefined && actorId === userId && !!state?.playing;

/**
 * How many are asked before this user to lead a sound or a film: to start it when its slide does, and to tell
 * its time. 0 leads now, Infinity never does. First comes who tells the time, then the `writers` in their order.
 * Without these, whoever tells the time leads, and all others stand behind him; who has no id is alone.
 */
export function turnToLead(
  media: SharedMedia,
  userId: string | undefined,
  writers?: readonly string[],
): number {
  if (userId === undefined) return 0;
  if (!writers) return tellsTime(media, userId) ? 0 : 1;
  const timekeepers = writers.filter((writer) => tellsTime(media, writer));
  const turn = [...new Set([...timekeepers, ...writers])].indexOf(userId);
  return turn < 0 ? Infinity : turn;
}
