import { Emitter } from '../../base/emitter';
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

interface Task {
  oldSnapshot: Snapshot;
  newSnapshot: Snapshot;
}

interface OnlineStreams {
  onlineVideoStreams: string[];
  onlineAudioStreams: string[];
}

interface StreamDiff extends OnlineStreams {
  offlineVideoStreams: string[];
  offlineAudioStreams: string[];
}

const without = (list: string[], others: string[]): string[] => list.filter((id) => !others.includes(id));

/** An include list, even an empty one, wins over an exclude list. */
function narrowed(streams: string[], include?: string[], exclude: string[] = []): string[] {
  return include ? streams.filter((id) => include.includes(id)) : without(streams, exclude);
}

/**
 * Decides whom the page sees and hears. Two have to agree: the class says that a stream carries
 * picture or sound, and the media channel says that its user sends it. Every change leaves a
 * picture of before and after; what lies between the two is then subscribed or let go, one task
 * at a time. Changes that come meanwhile become one task.
 */
export class StreamCoordinator extends Emitter<CoordinatorEvents> {
  readonly eduStreams = new Map<string, EduStreamData>();
  readonly rtcVideoStreams = new Map<string, RtcUser>();
  readonly rtcAudioStreams = new Map<string, RtcUser>();
  subscribeOptions: SubscribeOptions = {};
  queueTasks: Task[] = [];
  currentTask?: Task;
  client?: Pick<RtcClient, 'subscribe' | 'unsubscribe'>;
  /** Who stopped sending since the last task began. The client has dropped these subscriptions. */
  private readonly dropped = { video: new Set<string>(), audio: new Set<string>() };
  private playbackVolume = FULL_VOLUME;

  updateRtcClient(client: Pick<RtcClient, 'subscribe' | 'unsubscribe'>): void {
    this.client = client;
  }

  addRtcStream(user: RtcUser, mediaType: MediaKind): void {
    this.update(() => this.rtcStreams(mediaType)?.set(String(user.uid), user));
  }

  removeRtcStream(user: RtcUser, mediaType: MediaKind): void {
    const uid = String(user.uid);
    this.update(() => {
      if (this.rtcStreams(mediaType)?.delete(uid)) this.dropped[mediaType].add(uid);
    });
  }

  addEduStreams(streams: EduStreamData[]): void {
    this.update(() => {
      for (const data of streams) this.eduStreams.set(data.stream.streamUuid, data);
    });
  }

  removeEduStreams(streams: EduStreamData[]): void {
    this.update(() => {
      for (const { stream } of streams) this.eduStreams.delete(stream.streamUuid);
    });
  }

  updateSubscribeOptions(options: SubscribeOptions): void {
    this.update(() => (this.subscribeOptions = { ...this.subscribeOptions, ...options }));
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

  private update(change: () => void): void {
    const oldSnapshot = this.makeSnapshot();
    change();
    this.queueTasks.push({ oldSnapshot, newSnapshot: this.makeSnapshot() });
    if (this.queueTasks.length === 1) setTimeout(() => void this.runNextTask(), GATHERING);
  }

  private async runNextTask(): Promise<void> {
    if (this.currentTask) return console.log('[StreamCoordinator] Task Running');
    while ((this.currentTask = this.dequeueTask())) {
      try {
        await this.processSnapshotsUpdate(this.currentTask);
      } catch (error) {
        console.error('[StreamCoordinator] ', error);
      }
    }
    console.log('[StreamCoordinator] Stream snapshot queue clear');
  }

  /** All that waits, as one step from the first state to the last. */
  private dequeueTask(): Task | undefined {
    const waiting = this.queueTasks.splice(0);
    const [first, last] = [waiting.at(0), waiting.at(-1)];
    return first && last && { oldSnapshot: first.oldSnapshot, newSnapshot: last.newSnapshot };
  }

  private async processSnapshotsUpdate({ oldSnapshot, newSnapshot }: Task): Promise<void> {
    const diff = this.diffSnapshots(oldSnapshot, newSnapshot);
    const online = this.getOnlineStreams(newSnapshot);
    const video = [...diff.onlineVideoStreams, ...this.returned('video', online.onlineVideoStreams, diff)];
    const audio = [...diff.onlineAudioStreams, ...this.returned('audio', online.onlineAudioStreams, diff)];
    await Promise.all([
      ...this.each(diff.offlineVideoStreams, 'video', (user) => this.dropVideo(user)),
      ...this.each(diff.offlineAudioStreams, 'audio', (user) => this.client?.unsubscribe(user, 'audio')),
      ...this.each(video, 'video', (user) => this.takeVideo(user)),
      ...this.each(audio, 'audio', (user) => this.takeAudio(user)),
    ]);
  }

  /**
   * Who stopped and began again while a task ran is online before and after. Nobody would see the
   * difference, and the user would stay black or silent.
   */
  private returned(kind: MediaKind, online: string[], diff: StreamDiff): string[] {
    const fresh = kind === 'video' ? diff.onlineVideoStreams : diff.onlineAudioStreams;
    const back = online.filter((id) => this.dropped[kind].has(id) && !fresh.includes(id));
    this.dropped[kind].clear();
    return back;
  }

  /** A step that fails concerns one user; it isn't tried again before the user's next change. */
  private each(
    ids: string[],
    kind: MediaKind,
    step: (user: RtcUser) => Promise<unknown> | undefined,
  ): Promise<void>[] {
    const users = ids.flatMap((id) => this.rtcStreams(kind)?.get(id) ?? []);
    return users.map(async (user) => {
      try {
        await step(user);
      } catch (error) {
        console.error(error instanceof Error ? error.stack : error);
      }
    });
  }

  private async dropVideo(user: RtcUser): Promise<void> {
    await this.client?.unsubscribe(user, 'video');
    this.emit('user-unpublished', user, 'video');
  }

  private async takeVideo(user: RtcUser): Promise<void> {
    await this.client?.subscribe(user, 'video');
    console.log('Orvana-SDK client subscribe', user.uid);
    this.emit('user-published', user, 'video');
  }

  private async takeAudio(user: RtcUser): Promise<void> {
    await this.client?.subscribe(user, 'audio');
    this.play(user);
  }

  private play({ audioTrack }: RtcUser): void {
    audioTrack?.setVolume(this.playbackVolume);
    if (!audioTrack?.isPlaying) audioTrack?.play();
  }
}
