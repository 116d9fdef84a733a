/*
 * Feeds a media track into an audio graph and lets the track be exchanged while the output node
 * stays. For received tracks on iOS it also watches for silence, and then, on a click or a state
 * change of the audio context, rebuilds the nodes around a clone of the track.
 */
import { ErrorCode, getBrowserInfo, logger, OrvanaRTCError, OsName } from '../../foundation';
import { audioContextEvents } from './audio-context';
import { AudioSourceNode } from './audio-source-node';
import { checkAudioNodeSupport } from './single-disconnect';

/** The audio graph over one media track. */
export class TrackAudioSource extends AudioSourceNode {
  /**
   * Chromium feeds a received track into the graph only while a media element holds it too.
   * This one is never played and never in the page.
   */
  private readonly audioElement = new Audio();
  /**
   * True while the track is a clone made here, which nobody else would stop.
   */
  private isCurrentTrackCloned = false;
  /** A received track is never reported as frozen. */
  readonly isFreeze = false;

  constructor(
    private track: MediaStreamTrack,
    isRemoteTrack = false,
  ) {
    if (track.kind !== 'audio') throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR);
    // Field initializers run as super returns, so audioElement exists when feedFrom needs it.
    super();
    this.feedFrom(track);
    this.connect();
    if (isRemoteTrack && getBrowserInfo().os === OsName.IOS) this.watchForSilence();
  }

  updateTrack(track: MediaStreamTrack): void {
    this.sourceNode?.disconnect();
    // A track handed in belongs to the caller and is left running.
    if (this.isCurrentTrackCloned) this.track.stop();
    this.isCurrentTrackCloned = false;
    this.track = track;
    this.feedFrom(track);
    this.sourceNode?.connect(this.outputNode);
  }

  override destroy(): void {
    this.audioElement.srcObject = null;
    audioContextEvents.off('state-change', this.rebuildWebAudio);
    // Removal needs the same function and the same capture flag as the registration.
    document.body.removeEventListener('click', this.rebuildWebAudio, true);
    if (this.isCurrentTrackCloned) this.track.stop();
    super.destroy();
  }

  private feedFrom(track: MediaStreamTrack): void {
    const stream = new MediaStream([track]);
    this.sourceNode = checkAudioNodeSupport(this.context.createMediaStreamSource(stream));
    this.audioElement.srcObject = stream;
  }

  /** iOS 12 leaves received tracks silent after a phone call or a change of the output. */
  private watchForSilence(): void {
    audioContextEvents.on('state-change', this.rebuildWebAudio);
    // Adding the same listener again changes nothing, so repeated reminders don't pile up.
    this.silence.onNoAudioInput = () => document.body.addEventListener('click', this.rebuildWebAudio, true);
  }

  private readonly rebuildWebAudio = (): void => {
    logger.debug('ready to rebuild web audio, state:', this.context.state);
    // While silence lasts the click listener stays, so each further click tries again.
    if (!this.silence.isNoAudioInput || this.isDestroyed) {
      document.body.removeEventListener('click', this.rebuildWebAudio, true);
      logger.debug('rebuild web audio success, current volume', this.getAudioLevel());
      return;
    }
    this.context.resume().then(
      () => logger.info('resume success'),
      () => {},
    );
    logger.debug('rebuild web audio because of ios 12 bugs');
    // Must come before the fields are given new nodes, or the old ones could no longer be reached.
    this.disconnect();
    this.replaceByClone();
    this.replaceNodes();
    this.connect();
    if (this.isPlayed) this.play(this.playNode);
  };

  private replaceByClone(): void {
    // Cloned before the stop, since the clone of an ended track is ended too.
    const clone = this.track.clone();
    if (this.isCurrentTrackCloned) this.track.stop();
    this.isCurrentTrackCloned = true;
    this.track = clone;
  }

  private replaceNodes(): void {
    // Read before the gain node is replaced, because a new one starts at 1.
    const gain = this.getAudioVolume();
    this.feedFrom(this.track);
    this.analyserNode = this.createAnalyser();
    this.outputNode = checkAudioNodeSupport(this.context.createGain());
    this.setVolume(gain);
  }
}
