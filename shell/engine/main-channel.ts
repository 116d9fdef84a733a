/*
 * Runs the engine's own stay in a channel and translates what the WebRTC client reports into the
 * engine's events. Each accepted `join` makes a new Presence, which calls `follow` with its client
 * before it connects; the Reception is kept and cleared between stays. What is sent depends on the
 * role and on LocalMedia's tracks, both read afresh at each settle.
 */
import type { OrvanaRTCClient } from '../../src/webrtc-client';
import { ConnectionState, REMOTE_STARTED, REMOTE_STOPPED, Result } from './codes';
import type { Tell } from './events';
import type { EngineHost } from './host';
import { describe } from './library';
import type { LocalMedia } from './local-media';
import { type Account, type Entry, isEntry, Presence } from './presence';
import { Reception } from './reception';
import { Statistics } from './statistics';

const STATE_EVENTS = { video: 'remoteVideoStateChanged', audio: 'remoteAudioStateChanged' };

interface Surroundings {
  tell: Tell;
  host: EngineHost;
  local: LocalMedia;
  isOwn(uid: number): boolean;
  volume(): number;
}

/** The channel that the engine itself joins: the only one in which camera and microphone are sent. */
export class MainChannel {
  readonly reception: Reception;
  /**
   * There from an accepted join until the leave, and therefore also while the connection is still
   * being made.
   */
  private presence?: Presence;
  /**
   * Kept apart from the presence, so a role set before the join counts.
   */
  private isSender = false;
  private joinedAt = 0;

  constructor(private readonly surroundings: Surroundings) {
    const { tell, isOwn, volume } = surroundings;
    this.reception = new Reception({
      isOwn,
      volume,
      joined: (uid) => tell('userjoined', uid, this.elapsed),
      left: (uid) => tell('removestream', uid, 0),
      failed: this.failed,
      // User 7 starting a picture gives 'remoteVideoStateChanged' with 7, 2, 6, and stopping it 7,
      // 0, 5.
      changed: (uid, kind, isSent) =>
        tell(STATE_EVENTS[kind], uid, ...(isSent ? REMOTE_STARTED : REMOTE_STOPPED)),
      // The rates come with the next regular report: until then a tile would show that it loads.
      firstPicture: (uid) => tell('remoteVideoStats', { uid, decoderOutputFrameRate: 1 }),
    });
  }

  get isJoined(): boolean {
    return this.presence !== undefined;
  }

  join(account: Account, entry: Entry): number {
    // Checked first: an invalid entry gives -2 even when a channel is already joined.
    if (!isEntry(entry)) return Result.invalidArgument;
    if (this.presence) return Result.refused;
    const { tell, local } = this.surroundings;
    this.joinedAt = Date.now();
    // The constructor starts the join, but its callbacks come after an await, when `this.presence`
    // is already set.
    this.presence = new Presence(account, entry, {
      // An empty list in the receiving role makes the next settle take back what was published.
      tracks: () => (this.isSender ? local.tracks : []),
      follow: (client) => this.follow(client),
      joined: (uid) => tell('joinedchannel', entry.channel, uid, this.elapsed),
      refused: (error) => {
        // Frees the channel first, so that a new join isn't refused because of the failed one.
        this.leave();
        this.failed(error);
        tell('connectionStateChanged', ConnectionState.FAILED, describe(error));
      },
      failedToSend: this.failed,
    });
    return Result.ok;
  }

  leave(): void {
    const { presence } = this;
    // Cleared before the old client has finished leaving, so another join can follow at once.
    this.presence = undefined;
    this.reception.clear();
    // Without a presence the whole chain is skipped, and no 'leavechannel' is told.
    void presence?.leave().then(() => this.surroundings.tell('leavechannel'));
  }

  setSender(isSender: boolean): void {
    this.isSender = isSender;
    void this.settle();
  }

  /** Resolves when what is sent is what is to be sent. */
  async settle(): Promise<void> {
    await this.presence?.settle();
  }

  /** Ms. */
  private get elapsed(): number {
    return Date.now() - this.joinedAt;
  }

  /**
   * An arrow function, because it is handed on as a bare callback.
   */
  private readonly failed = (error: unknown): void => this.surroundings.tell('error', describe(error));

  /**
   * The listeners have to be there before the client joins, or the first events would be lost.
   * Presence removes them when it leaves.
   */
  private follow(client: OrvanaRTCClient): void {
    const { tell, host, local } = this.surroundings;
    const statistics = new Statistics(client, tell, host);
    this.reception.follow(client);
    // The client's state names become numbers: RECONNECTING is told as 4, and DISCONNECTED and
    // DISCONNECTING both as 1.
    client.on('connection-state-change', (state, _before, reason) =>
      tell('connectionStateChanged', ConnectionState[state], reason),
    );
    client.on('token-privilege-will-expire', () => tell('tokenPrivilegeWillExpire'));
    client.on('token-privilege-did-expire', () => tell('tokenPrivilegeDidExpire'));
    client.on('crypt-error', () => tell('error', 'media that this key does not decrypt'));
    client.on('stream-fallback', (uid, state) =>
      tell('remoteSubscribeFallbackToAudioOnly', Number(uid), state === 'fallback'),
    );
    // Every two seconds, which is also the time to try again what a broken line has spoilt.
    client.on('network-quality', (quality) => {
      statistics.report(quality, local.camera.track);
      // The report goes out in every state, but subscribing and publishing wait for a connection.
      if (client.connectionState !== 'CONNECTED') return;
      this.reception.settle();
      void this.settle();
    });
  }
}
