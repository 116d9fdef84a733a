/**
 * What the members share of a player. Nothing is sent while it plays: everybody, a late joiner too, works
 * out the position from the common clock.
 */
export interface Playback {
  paused: boolean;
  /** Seconds into the file ... */
  position: number;
  /** ... at this time of the common clock, ms. */
  since: number;
}

const numberOf = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0);

/** Another member wrote them, and a new player has none. */
export const playbackOf = ({ paused, position, since }: Readonly<Record<string, unknown>>): Playback => ({
  paused: paused !== false,
  position: Math.max(0, numberOf(position)),
  since: numberOf(since),
});

/** Seconds; beyond the end of a file that has played out. */
export const positionAt = ({ paused, position, since }: Playback, now: number): number =>
  paused ? position : position + Math.max(0, now - since) / 1000;
