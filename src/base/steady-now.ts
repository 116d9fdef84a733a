/**
 * Ms to measure spans by. The computer's own clock is corrected at any moment, by seconds or by hours, and
 * whatever waits by it then ends at once or stands still. This one has no date, and never goes back or ahead;
 * while the computer sleeps it may stand.
 */
export const steadyNow = (): number => performance.now();
