/*
 * Joins a further channel in order to receive from it. A join is checked, entered in the map that
 * the sub-channels share and handed to a Presence, whose client the Reception then follows. The
 * calls return a code at once; how the join went comes later, as an event.
 */
import type { EngineRole, NativeChannel } from '../../src/session-core/media/desktop/engine';
import { Result } from './codes';
import { type EngineLog, Listeners } from './events';
import { describe } from './library';
import { type Account, isEntry, Presence } from './presence';
import { Reception } from './reception';

interface Surroundings {
  log: EngineLog;
  account(): Account | undefined;
  volume(): number;
  /** The sub-channels that are joined, by name. */
  joined: Map<string, SubChannel>;
}

/** A channel beside the main one. Its people are seen and heard; nothing is sent into it. */
export class SubChannel extends Listeners implements NativeChannel {
  readonly reception: Reception;
  private presence?: Presence;
  /**
   * Start of the latest join in ms; the elapsed times in the events count from it.
   */
  private joinedAt = 0;

  constructor(
    private readonly name: string,
    private readonly surroundings: Surroundings,
  ) {
    super(surroundings.log);
    this.reception = new Reception({
      isOwn: () => false,
      volume: surroundings.volume,
      joined: (uid) => this.tell('userJoined', uid, Date.now() - this.joinedAt),
      left: (uid) => this.tell('userOffline', uid, 0),
      failed: this.failed,
    });
  }

  /** Without anything to send, both roles come to the same. */
  setClientRole(role: EngineRole): number {
    return role === 1 || role === 2 ? Result.ok : Result.invalidArgument;
  }

  joinChannel(token: string, _info: unknown, uid: number): number {
    const { name: channel, surroundings } = this;
    const [account, entry] = [surroundings.account(), { channel, token, uid }];
    this.log.write('joinChannel of a sub-channel', channel, uid);
    if (!account) return Result.notInitialized;
    if (!isEntry(entry)) return Result.invalidArgument;
    // The map is shared, so this refuses a second join of this object as well as another object
    // with the same name.
    if (surroundings.joined.has(channel)) return Result.refused;
    surroundings.joined.set(channel, this);
    this.joinedAt = Date.now();
    this.presence = new Presence(account, entry, {
      follow: (client) => this.reception.follow(client),
      joined: (joinedAs) => this.tell('joinChannelSuccess', joinedAs, Date.now() - this.joinedAt),
      // Leaving comes first, so the name is free again when a listener hears of the error and
      // wants to retry.
      refused: (error) => {
        this.leaveChannel();
        this.failed(error);
      },
      failedToSend: this.failed,
    });
    return Result.ok;
  }

  leaveChannel(): number {
    // Only a join that went through the checks sets the presence. So leaving twice, or after a
    // refused call, can't delete the entry of another object with this name.
    if (!this.presence) return Result.ok;
    this.log.write('leaveChannel of a sub-channel', this.name);
    this.surroundings.joined.delete(this.name);
    this.reception.clear();
    // Not waited for: the code is returned while the client may still be leaving.
    void this.presence.leave();
    this.presence = undefined;
    return Result.ok;
  }

  /**
   * An arrow function keeps its "this" when it is passed on as a callback. Fields are set right
   * after super(), so the constructor can already hand it to Reception.
   */
  private readonly failed = (error: unknown): void => this.tell('channelError', describe(error));
}
