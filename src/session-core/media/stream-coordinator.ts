import { Emitter } from '../../base/emitter';
import { growingPause } from '../../base/growing-pause';
import type { EduStreamData } from '../room/records';
import type { MediaKind, RtcClient, RtcUser } from './rtc';

/** Lists of stream uuids; a key given as `undefined` clears the list kept so far. */
export interface SubscribeOptions {
  includeAudioStreams?: string[];
  includeVideoStreams?: string[];
  excludeAudioStreams?: string[];
  excludeVideoStreams?: string[];
}

/**
 * Ms. Somebody's picture and sound are announced one right after the other. Taken up together, the
 * picture doesn't have to wait until the sound has its connection.
 */
const GATHERING = 10;

/** Ms before somebody whom the client couldn't get is asked for again. */
const RETRY = { first: 2000, longest: 30_000 };

const FULL_VOLUME = 100;

interface CoordinatorEvents {
  /** A picture has begun to arrive, or has ended by our own wish. */
  'user-published': [user: RtcUser, mediaType: 'video'];
  'user-unpublished': [user: RtcUser, mediaType: 'video'];
}

export interface Snapshot {
  eduStreams: Map<string, EduStreamData>;
  rtcVideoStreams: Map<string, RtcUser>;
  rtcAudioStreams: Map<string, RtcUser>;
  subscribeOptions: SubscribeOptions;
}

/** An attempt that has failed, and the next one. */
interface Retry {
  failures: number;
  timer: ReturnType<typeof setTimeout>;
}

type OnlineStreams = Record<'onlineVideoStreams' | 'onlineAudioStreams', string[]>;
type StreamDiff = OnlineStreams & Record<'offlineVideoStreams' | 'offlineAudioStreams', string[]>;

const without = (list: string[], others: string[]): string[] => list.filter((id) => !others.includes(id));

/** An include list, even an empty one, wins over an exclude list. */
function narrowed(streams: string[], include?: string[], exclude: string[] = []): string[] {
  return include ? streams.filter((id) => include.includes(id)) : without(streams, exclude);
}

/**
 * Decides whom the page sees and hears. Two have to agree: the class says that a stream carries
 * picture or sound, and the media channel says that its user sends it. Changes that come together are
 * looked at as one. Each remote user is then brought to what is wanted by steps of his own: somebody
 * whose connection can't be made holds up nobody else.
 */
export class StreamCoordinator extends Emitter<CoordinatorEvents> {
  readonly eduStreams = new Map<string, EduStreamData>();
  readonly rtcVideoStreams = new Map<string, RtcUser>();
  readonly rtcAudioStreams = new Map<string, RtcUser>();
  subscribeOptions: SubscribeOptions = {};
  client?: Pick<RtcClient, 'subscribe' | 'unsubscribe'>;
  /** Whom the client was asked for. */
  private readonly received = { video: new Set<string>(), audio: new Set<string>() };
  /** Those of them whom it couldn't get. */
  private readonly retries = { video: new Map<string, Retry>(), audio: new Map<string, Retry>() };
  /** Users with a step under way. */
  private readonly busy = new Set<string>();
  /** What was looked at last. */
  private seen = this.makeSnapshot();
  /** Who has stopped sending since. He may be back by now, and then nobody would see a difference. */
  private readonly stopped = new Set<string>();
  private isGathering = false;
  private playbackVolume = FULL_VOLUME;

  /** None once the class is over. */
  updateRtcClient(client?: Pick<RtcClient, 'subscribe' | 'unsubscribe'>): void {
    this.client = client;
  }

  addRtcStream(user: RtcUser, mediaType: MediaKind): void {
    this.rtcStreams(mediaType)?.set(String(user.uid), user);
    this.gather();
  }

  /** The client has ended this subscription by itself. */
  removeRtcStream(user: RtcUser, mediaType: MediaKind): void {
    const id = String(user.uid);
    if (!this.rtcStreams(mediaType)?.delete(id)) return;
    this.forget(mediaType, id);
    this.stopped.add(id);
    this.gather();
  }

  addEduStreams(streams: EduStreamData[]): void {
    for (const data of streams) this.eduStreams.set(data.stream.streamUuid, data);
    this.gather();
  }

  removeEduStreams(streams: EduStreamData[]): void {
    for (const { stream } of streams) this.eduStreams.delete(stream.streamUuid);
    this.gather();
  }

  updateSubscribeOptions(options: SubscribeOptions): void {
    this.subscribeOptions = { ...this.subscribeOptions, ...options };
    this.gather();
  }

  /** From 0 to 100. Whoever is heard later is as loud as the others. */
  changePlaybackVolume(volume: number): void {
    this.playbackVolume = volume;
    for (const { audioTrack } of this.rtcAudioStreams.values()) audioTrack?.setVolume(volume);
  }

  /** Plays what somebody else has subscribed again, if the page is to see or hear it. */
  resume(user: RtcUser, mediaType: MediaKind): void {
    const { onlineVideoStreams, onlineAudioStreams } = this.getOnlineStreams(this);
    const id = String(user.uid);
    if (mediaType === 'video' && onlineVideoStreams.includes(id)) this.emit('user-published', user, 'video');
    if (mediaType === 'audio' && onlineAudioStreams.includes(id)) this.play(user);
  }

  makeSnapshot(): Snapshot {
    return {
      eduStreams: new Map(this.eduStreams),
      rtcVideoStreams: new Map(this.rtcVideoStreams),
      rtcAudioStreams: new Map(this.rtcAudioStreams),
      subscribeOptions: { ...this.subscribeOptions },
    };
  }

  getOnlineStreams(snapshot: Snapshot): OnlineStreams {
    const { eduStreams, rtcVideoStreams, rtcAudioStreams, subscribeOptions: options } = snapshot;
    const online = (has: 'hasVideo' | 'hasAudio', sending: Map<string, RtcUser>): string[] =>
      [...eduStreams].filter(([id, { stream }]) => stream[has] && sending.has(id)).map(([id]) => id);
    const video = online('hasVideo', rtcVideoStreams);
    const audio = online('hasAudio', rtcAudioStreams);
    return {
      onlineVideoStreams: narrowed(video, options.includeVideoStreams, options.excludeVideoStreams),
      onlineAudioStreams: narrowed(audio, options.includeAudioStreams, options.excludeAudioStreams),
    };
  }

  diffSnapshots(oldSnapshot: Snapshot, newSnapshot: Snapshot): StreamDiff {
    const before = this.getOnlineStreams(oldSnapshot);
    const after = this.getOnlineStreams(newSnapshot);
    const diff = {
      offlineVideoStreams: without(before.onlineVideoStreams, after.onlineVideoStreams),
      offlineAudioStreams: without(before.onlineAudioStreams, after.onlineAudioStreams),
      onlineVideoStreams: without(after.onlineVideoStreams, before.onlineVideoStreams),
      onlineAudioStreams: without(after.onlineAudioStreams, before.onlineAudioStreams),
    };
    console.log('[StreamCoordinator] diff ', JSON.stringify(diff));
    return diff;
  }

  private rtcStreams(mediaType: MediaKind): Map<string, RtcUser> | undefined {
    return { video: this.rtcVideoStreams, audio: this.rtcAudioStreams }[mediaType];
  }

  private gather(): void {
    if (this.isGathering) return;
    this.isGathering = true;
    setTimeout(() => this.look(), GATHERING);
  }

  private look(): void {
    this.isGathering = false;
    const now = this.makeSnapshot();
    const concerned = new Set([...Object.values(this.diffSnapshots(this.seen, now)).flat(), ...this.stopped]);
    this.seen = now;
    this.stopped.clear();
    for (const id of concerned) void this.settle(id);
  }

  /** Brings one user to what is wanted by now, step after step. Changes meanwhile become one step. */
  private async settle(id: string): Promise<void> {
    if (this.busy.has(id)) return;
    this.busy.add(id);
    for (let steps = this.stepsFor(id); steps.length; steps = this.stepsFor(id)) await Promise.all(steps);
    this.busy.delete(id);
  }

  private stepsFor(id: string): Promise<void>[] {
    const { onlineVideoStreams, onlineAudioStreams } = this.getOnlineStreams(this);
    return [
      ...this.change('video', id, onlineVideoStreams.includes(id)),
      ...this.change('audio', id, onlineAudioStreams.includes(id)),
    ];
  }

  private change(kind: MediaKind, id: string, isWanted: boolean): Promise<void>[] {
    const [received, user] = [this.received[kind], this.rtcStreams(kind)?.get(id)];
    if (!user || received.has(id) === isWanted) return [];
    if (isWanted) received.add(id);
    else this.forget(kind, id);
    const step = isWanted ? this.take(user, kind) : this.drop(user, kind);
    return [
      step.catch((error: unknown) => {
        console.error(error instanceof Error ? error.stack : error);
        if (isWanted) this.takeLater(kind, id);
      }),
    ];
  }

  private forget(kind: MediaKind, id: string): void {
    this.received[kind].delete(id);
    clearTimeout(this.retries[kind].get(id)?.timer);
    this.retries[kind].delete(id);
  }

  /** Nothing may change about him for the rest of the class, and he is to be seen and heard all the same. */
  private takeLater(kind: MediaKind, id: string): void {
    // He has stopped sending meanwhile.
    if (!this.received[kind].has(id)) return;
    const failures = (this.retries[kind].get(id)?.failures ?? 0) + 1;
    const again = () => {
      this.received[kind].delete(id);
      void this.settle(id);
    };
    this.retries[kind].set(id, { failures, timer: setTimeout(again, growingPause(failures, RETRY)) });
  }

  private async drop(user: RtcUser, kind: MediaKind): Promise<void> {
    await this.client?.unsubscribe(user, kind);
    if (kind === 'video') this.emit('user-unpublished', user, kind);
  }

  private async take(user: RtcUser, kind: MediaKind): Promise<void> {
    await this.client?.subscribe(user, kind);
    const id = String(user.uid);
    // He may have stopped and begun again meanwhile, and be unwanted since.
    if (this.rtcStreams(kind)?.has(id)) this.received[kind].add(id);
    if (kind === 'audio') return this.resume(user, kind);
    console.log('Orvana-SDK client subscribe', user.uid);
    this.emit('user-published', user, kind);
  }

  private play({ audioTrack }: RtcUser): void {
    audioTrack?.setVolume(this.playbackVolume);
    if (!audioTrack?.isPlaying) audioTrack?.play();
  }
}
