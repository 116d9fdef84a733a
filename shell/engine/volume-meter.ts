/*
 * Reads the level of the microphone and of each remote user on a timer, and tells them as one list
 * together with the loudest. Tracks are looked up anew for each report, so people who come and go
 * need no call here.
 */
import type { RemoteUser } from '../../src/webrtc-client';
import { FULL_LEVEL, LOCAL_UID } from './codes';
import type { Tell } from './events';

type Audible = { getVolumeLevel(): number } | undefined;

interface Surroundings {
  tell: Tell;
  microphone(): Audible;
  users(): RemoteUser[];
}

/**
 * Without a track the level is 0.
 */
const levelOf = (track: Audible): number => Math.round((track?.getVolumeLevel() ?? 0) * FULL_LEVEL);

/** Tells at a steady pace how loud everybody is. Who is silent is named too, so that his meter falls. */
export class VolumeMeter {
  private timer?: ReturnType<typeof setInterval>;
  private interval = 0;

  constructor(private readonly surroundings: Surroundings) {}

  /** Ms; 0 stops it. */
  run(interval: number): void {
    // The same interval again leaves the timer alone, so repeated calls don't put off the next
    // report.
    if (interval === this.interval) return;
    this.interval = interval;
    clearInterval(this.timer);
    if (interval > 0) this.timer = setInterval(() => this.report(), interval);
  }

  private report(): void {
    const { tell, microphone, users } = this.surroundings;
    const others = users().map(({ uid, audioTrack }) => ({ uid: Number(uid), volume: levelOf(audioTrack) }));
    const speakers = [{ uid: LOCAL_UID, volume: levelOf(microphone()) }, ...others];
    // The local entry is there even when nobody else is; Math.max of an empty list would be
    // -Infinity.
    const loudest = Math.max(...speakers.map(({ volume }) => volume));
    tell('groupAudioVolumeIndication', speakers, speakers.length, loudest);
  }
}
