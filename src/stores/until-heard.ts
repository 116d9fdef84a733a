import { growingPause } from '../base/growing-pause';
import { isLastingRefusal } from './room/failures';
import { pause } from './wait';

/** Ms between two attempts. */
const PAUSE = { first: 2000, longest: 15_000 };

/** Says something to the service, and again while that is still due, until it has heard or refuses for good. */
export async function untilHeard(say: () => Promise<unknown>, isDue: () => boolean): Promise<void> {
  let failures = 0;
  do {
    try {
      await say();
      return;
    } catch (error) {
      if (isLastingRefusal(error, ++failures)) return;
      await pause(growingPause(failures, PAUSE));
    }
  } while (isDue());
}
