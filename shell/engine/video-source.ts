/*
 * Captures a screen or window and sends it through a Presence of its own, beside a local preview.
 * Joining and capturing can come in either order: the Presence asks for the track through a
 * callback, and a capture that opens later makes it settle again. Opening takes time, so a turn
 * number that each start and stop raises tells whether a result is still wanted.
 */
import type { CaptureParameters } from '../../src/session-core/media/desktop/engine';
import type { LocalVideoTrack } from '../../src/webrtc-client';
import { ASKED_SOURCES } from '../messages';
import { Result } from './codes';
import type { EngineLog, Tell } from './events';
import { describe, library } from './library';
import { type Account, type Entry, isEntry, Presence } from './presence';
import { View } from './view';

/** The largest picture by video profile; what isn't named gets that of profile 50. */
const LARGEST: Record<number, { width: number; height: number }> = {
  30: { width: 640, height: 360 },
  40: { width: 640, height: 480 },
  50: { width: 1280, height: 720 },
  60: { width: 1920, height: 1080 },
};
const USUAL_PROFILE = 50;

const SURFACES = new Map<string, string>([
  [ASKED_SOURCES.screen, 'monitor'],
  [ASKED_SOURCES.window, 'window'],
]);

/**
 * The two ids in SURFACES open the browser's own picker, where the surface is a hint and the size
 * an upper limit. Any other id goes to the library as the source itself.
 */
async function captureSource(id: string, limits: Omit<CaptureParameters, 'bitrate'>): Promise<MediaStream> {
  const displaySurface = SURFACES.get(id);
  if (!displaySurface) return (await library()).getDesktopScreenStream(id, limits);
  const { width, height, frameRate } = limits;
  const video = { displaySurface, width: { max: width }, height: { max: height }, frameRate };
  return navigator.mediaDevices.getDisplayMedia({ video });
}

/** The engine's second sender: it joins under a uid of its own and sends one screen or window. */
export class VideoSource {
  readonly preview = new View();
  /** Every uid that it has had. Its picture must not come back through the main channel. */
  readonly uids = new Set<number>();
  profile = USUAL_PROFILE;
  private presence?: Presence;
  private track?: LocalVideoTrack;
  /** Counts starts and ends: what the system hands over after an end is closed at once. */
  private turn = 0;

  constructor(
    private readonly log: EngineLog,
    private readonly tell: Tell,
  ) {}

  join(account: Account, entry: Entry): number {
    this.log.write('videoSourceJoin', entry.channel, entry.uid);
    if (!isEntry(entry)) return Result.invalidArgument;
    if (this.presence) return Result.refused;
    this.uids.add(entry.uid);
    this.presence = new Presence(account, entry, {
      // Read whenever the Presence asks, so it finds the track of the moment, or none.
      tracks: () => (this.track ? [this.track] : []),
      joined: (uid) => {
        // The uid that the join reports is noted as well, in case it differs from the one asked
        // for.
        this.uids.add(uid);
        this.tell('videoSourceJoinedSuccess', uid);
      },
      refused: (error) => this.log.write('the join has failed', describe(error)),
      failedToSend: (error) => this.end(describe(error)),
    });
    return Result.ok;
  }

  capture(sourceId: string, parameters: CaptureParameters): void {
    this.log.write('capture', sourceId, parameters);
    this.stopCapture();
    // Read after stopCapture has raised it, so it is this capture's own number. An error that
    // arrives after a later start or stop is dropped, and can't end the newer capture.
    const { turn } = this;
    this.open(sourceId, parameters).catch(
      (error: unknown) => turn === this.turn && this.end(describe(error)),
    );
  }

  async leave(): Promise<void> {
    // Taken out before anything is awaited, so that a join during the leaving isn't refused and
    // its presence isn't cleared afterwards.
    const { presence } = this;
    this.presence = undefined;
    const leaving = presence?.leave();
    this.stopCapture();
    this.preview.change({ element: undefined });
    await leaving;
    if (presence) this.log.write('left');
  }

  private async open(sourceId: string, parameters: CaptureParameters): Promise<void> {
    const { turn } = this;
    const { bitrate: bitrateMax, frameRate } = parameters;
    // A side of 0 takes the profile's limit: with profile 50, a width of 800 and a height of 0
    // give 800 by 720.
    const largest = LARGEST[this.profile] ?? LARGEST[USUAL_PROFILE]!;
    const [width, height] = [parameters.width || largest.width, parameters.height || largest.height];
    const { OrvanaRTC } = await library();
    const stream = await captureSource(sourceId, { width, height, frameRate });
    const mediaStreamTrack = stream.getVideoTracks()[0]!;
    // If a second capture starts while the first one's picker is open, the turn goes from 1 to 2.
    // The first stream then finds 1 against 2 and is stopped, or the system would go on capturing
    // for nobody.
    if (turn !== this.turn) return mediaStreamTrack.stop();
    this.track = OrvanaRTC.createCustomVideoTrack({
      mediaStreamTrack,
      bitrateMax,
      optimizationMode: 'detail',
    });
    this.track.on('track-ended', () => this.end('the source has ended'));
    this.preview.change({ track: this.track });
    // Before a join there is nothing to settle; the Presence gets the track through its callback
    // later.
    await this.presence?.settle();
  }

  private end(reason: string): void {
    this.log.write('the capture has ended', reason);
    this.stopCapture();
    // Comes after stopCapture, so that the Presence finds no track any more when it asks.
    void this.presence?.settle();
    this.tell('videoSourceCaptureEnded', reason);
  }

  private stopCapture(): void {
    this.turn++;
    // The view stops the track as it lets go of it, which has to happen before the track is
    // closed.
    this.preview.change({ track: undefined });
    this.track?.close();
    this.track = undefined;
  }
}
