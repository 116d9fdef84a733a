/*
 * Joins or replays a whiteboard room through TavlaWebSdk and passes the SDK's callbacks on as
 * events. The constructor makes the plugins before the SDK client that takes them. A join stores
 * the room and its lists, then clears disconnected, the flag by which the follow and permission
 * methods know whether there is a room to act on. Permissions are kept in the room's global state,
 * written through SharedLists and written again when the phase or that state changes.
 */
import { Emitter } from '../../base/emitter';
import { BizLogger } from '../../services/biz-logger';
import {
  ApplianceNames,
  AsyncModuleLoadMode,
  audioPlugin2,
  createPlugins,
  DeviceType,
  LoggerReportMode,
  preloadRegions,
  RoomPhase,
  setAsyncModuleLoadMode,
  TavlaWebSdk,
  videoPlugin2,
  type PlayerImplement,
  type PlayerPhase,
  type RoomImplement,
  type ViewMode,
} from '../../whiteboard';
import type {
  JoinRoomOptions,
  PlayerCallbacks,
  PlayerCallbackTable,
  ReplayRoomOptions,
  RoomCallbacks,
  RoomCallbackTable,
} from '../../whiteboard/types';
import { FIRST_COLOR, leftWhileJoining, withoutToken } from './join-options';
import { SharedLists } from './shared-lists';

/** The first room would else wait for the drawing model, its renderers and the service's address. */
export function prepareJoin(appIdentifier: string): void {
  setAsyncModuleLoadMode(AsyncModuleLoadMode.AtOnce);
  preloadRegions(appIdentifier);
}

export interface BoardClientEvents
  extends
    Pick<
      RoomCallbacks,
      | 'onRoomStateChanged'
      | 'onDisconnectWithError'
      | 'onKickedWithReason'
      | 'onKeyDown'
      | 'onKeyUp'
      | 'onHandToolActive'
    >,
    Pick<PlayerCallbacks, 'onPlayerStateChanged' | 'onStoppedWithError' | 'onProgressTimeChanged'> {
  /**
   * Told by a room and by a player alike, so a listener may get a phase of either kind.
   */
  onPhaseChanged: [phase: RoomPhase | PlayerPhase];
  onLoadFirstFrame: [];
  onSliceChanged: [];
  onPPTLoadProgress: [progress: { uuid: string; progress: number }];
}

export interface BoardClientOptions {
  /** What the media on the board may do: the host plays for all. */
  identity?: 'host' | 'guest';
  appIdentifier?: string;
}

/** The classroom's door to the whiteboard: one room, joined once. */
export class BoardClient extends Emitter<BoardClientEvents> {
  readonly appIdentifier: string;
  client!: TavlaWebSdk;
  plugins!: ReturnType<typeof createPlugins>;
  room?: RoomImplement;
  lists?: SharedLists;
  player?: PlayerImplement;
  disconnected = true;
  /**
   * Aborted by destroy and never renewed: it cancels a join under way and makes a later one throw
   * at once, so a client that was destroyed can't join again.
   */
  private readonly life = new AbortController();

  constructor({ identity = 'guest', appIdentifier = '' }: BoardClientOptions = {}) {
    super();
    this.appIdentifier = appIdentifier;
    this.initPlugins(identity);
    this.init();
  }

  initPlugins(identity: 'host' | 'guest'): void {
    this.plugins = createPlugins({ video2: videoPlugin2, audio2: audioPlugin2 });
    for (const kind of ['video2', 'audio2']) this.plugins.setPluginContext(kind, { identity });
  }

  init(): void {
    this.client = new TavlaWebSdk({
      pptParams: { useServerWrap: true },
      deviceType: DeviceType.Surface,
      plugins: this.plugins,
      appIdentifier: this.appIdentifier,
      loggerOptions: {
        reportQualityMode: LoggerReportMode.AlwaysReport,
        reportDebugLogMode: LoggerReportMode.AlwaysReport,
        reportLevelMask: 'debug',
        printLevelMask: 'debug',
      },
    });
  }

  /** After `destroy` a join rejects: it tries no more, or leaves again if it has got in. */
  async join(options: JoinRoomOptions): Promise<void> {
    BizLogger.info('[breakout board] before board client join', withoutToken(options));
    const { signal } = this.life;
    signal.throwIfAborted();
    const room = await this.client.joinRoom({ ...options, signal }, this.callbacks());
    // The abort may come when the room has let the user in but this line hasn't run yet. The room
    // isn't stored at that point, so destroy can't see it, and it has to be left here before the
    // join rejects.
    if (signal.aborted) await room.disconnect();
    signal.throwIfAborted();
    this.room = room;
    this.lists = new SharedLists(room);
    room.setMemberState({
      strokeColor: FIRST_COLOR,
      currentApplianceName: ApplianceNames.selector,
      textSize: 24,
    });
    BizLogger.info('[breakout board] board client join');
    // Comes last because joined yields the room from here on, and the permission methods then rely
    // on lists being set.
    this.disconnected = false;
  }

  /** Whoever asks for a replay also stops it. */
  async replay(options: ReplayRoomOptions): Promise<void> {
    // Leaves disconnected as it is, so on a client that only replays, the follow and permission
    // methods do nothing.
    this.player = await this.client.replayRoom(options, this.playerCallbacks());
  }

  followMode(mode: ViewMode): void {
    this.joined?.setViewMode(mode);
  }

  startFollow(): void {
    if (!this.joined) return;
    this.joined.setGlobalState({ follow: true });
    BizLogger.info('[board] set start follow');
  }

  cancelFollow(): void {
    if (!this.joined) return;
    this.joined.setGlobalState({ follow: false });
    BizLogger.info('[board] set cancel follow');
  }

  grantPermission(userUuid: string): void {
    // Somebody who is on the list already isn't written a second time.
    if (!this.joined || this.grantUsers.includes(userUuid)) return;
    this.lists!.write([{ list: 'grantUsers', id: userUuid, value: userUuid }]);
    BizLogger.info(`[board] grantUsers ${JSON.stringify(this.grantUsers)}`);
  }

  revokePermission(userUuid: string): void {
    if (!this.joined) return;
    // Read before the write, so the log tells who was permitted until now; grantPermission logs
    // after its write instead.
    const granted = this.grantUsers;
    // The same list and id as for a grant, but without a value, which is what makes it a removal.
    this.lists!.write([{ list: 'grantUsers', id: userUuid }]);
    BizLogger.info(`[board] grantUsers ${JSON.stringify(granted)}`);
  }

  /** A room that the service has ended already needs no goodbye. */
  async destroy(): Promise<void> {
    // Aborts first, so that a join still under way rejects with this reason. Calling destroy again
    // is harmless here, as a second abort changes nothing.
    this.life.abort(leftWhileJoining());
    const { joined } = this;
    if (joined && joined.phase !== RoomPhase.Disconnected) await joined.disconnect();
    // Not reached when the disconnect rejects: the client then still counts as joined.
    this.disconnected = true;
  }

  /**
   * The room field keeps its room after destroy, so methods that change the board ask here
   * instead. A phase change doesn't affect the answer; only join and destroy do.
   */
  private get joined(): RoomImplement | undefined {
    return this.disconnected ? undefined : this.room;
  }

  /**
   * The global state may lack this list or hold something else under its name. Either reads as
   * nobody permitted, as does a client that isn't joined.
   */
  private get grantUsers(): readonly string[] {
    const { grantUsers } = this.joined?.state.globalState ?? {};
    return Array.isArray(grantUsers) ? (grantUsers as string[]) : [];
  }

  private playerCallbacks(): PlayerCallbackTable {
    const logged = (name: 'onLoadFirstFrame' | 'onSliceChanged') => () => {
      BizLogger.info(name);
      this.emit(name);
    };
    return {
      onPhaseChanged: (phase) => void this.emit('onPhaseChanged', phase),
      onLoadFirstFrame: logged('onLoadFirstFrame'),
      onSliceChanged: logged('onSliceChanged'),
      onPlayerStateChanged: (changed) => void this.emit('onPlayerStateChanged', changed),
      onStoppedWithError: (error) => void this.emit('onStoppedWithError', error),
      onProgressTimeChanged: (ms) => void this.emit('onProgressTimeChanged', ms),
    };
  }

  private callbacks(): RoomCallbackTable {
    // Whoever closes a tab leaves it in the same moment.
    const mendLists = () => queueMicrotask(() => this.lists?.writeAgain());
    return {
      onPhaseChanged: (phase) => {
        this.emit('onPhaseChanged', phase);
        // The lists are looked up when the microtask runs, after the listeners above. A phase told
        // early in a join finds none yet, and nothing happens.
        mendLists();
      },
      onRoomStateChanged: (changed) => {
        this.emit('onRoomStateChanged', changed);
        // The lists are part of the global state, so a change that doesn't carry it gives no cause
        // to mend them.
        if (changed.globalState) mendLists();
      },
      onDisconnectWithError: (error) => void this.emit('onDisconnectWithError', error),
      onKickedWithReason: (reason) => void this.emit('onKickedWithReason', reason),
      onKeyDown: (event) => void this.emit('onKeyDown', event),
      onKeyUp: (event) => void this.emit('onKeyUp', event),
      onHandToolActive: (active) => void this.emit('onHandToolActive', active),
      onPPTLoadProgress: (uuid, progress) => void this.emit('onPPTLoadProgress', { uuid, progress }),
    };
  }
}
