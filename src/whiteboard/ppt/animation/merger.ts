import { poseAtRest, valuesOf, type Rest, type SlideSize } from './pose';
import type { Track } from './sequence';
import { progressWithin } from './timing';
import type { AnimatedValues } from './values';

/** A track with the step that it belongs to, counted from 1. */
export interface PlacedTrack extends Track {
  sequence: string;
  step: number;
}

/** Ms since the track's step began: Infinity when it is over, nothing when it isn't reached. */
export type TimeOfTrack = (track: PlacedTrack) => number | undefined;

/** Lays all effects on one target over each other: the main sequence's in their order, then the triggers'. */
export class ShapeAnimeMerger {
  readonly tracks: PlacedTrack[] = [];

  constructor(
    private readonly rest: Rest,
    private readonly size: SlideSize,
    /** Its first coming or going is an entrance. */
    private readonly startsHidden: boolean,
  ) {}

  valuesAt(timeOf: TimeOfTrack): AnimatedValues {
    const pose = poseAtRest(this.rest);
    if (this.startsHidden) pose.values.visible = false;
    for (const track of this.tracks) {
      const time = timeOf(track);
      const progress = time === undefined ? undefined : progressWithin(track.chain, time);
      if (progress !== undefined) track.change(pose, progress);
    }
    return valuesOf(pose, this.size);
  }
}
