/*
 * Takes an application's settings once and makes live rooms and replays from them. The constructor
 * checks the settings, fills in what is missing and builds what later calls share: the connection
 * to the service, the loggers and the plugins. Joining builds a room and then connects it;
 * replaying loads the player, builds one and then sets up its recording. Both get their display
 * settings from one method, which joins the lists given for the call to those of the SDK. A region
 * named in a call goes before the SDK's own.
 */
import type { BoardRegions } from '../../../wire/board';
import { hosts } from '../../../wire/settings';
import { LegacyPPTConverterImplement } from '../../conversion/index';
import {
  injectCustomStyle,
  RenderEngine,
  Rurorozir,
  standardizeCameraBound,
  standardizeFloatBarOptions,
  type CameraBound,
  type ScreenType,
  type WrappedComponent,
} from '../../display/index';
import type { DeviceType } from '../../primitives';
import {
  getPilvoAppConfigs,
  LoggerReportMode,
  NetState,
  PilvoApp,
  QualityLoggerFactory,
  TavlaLoggerFactory,
  type LoggerOptions,
  type QualityCommitters,
  type ReconnectionOptions,
  type ReplayRange,
} from '../engine/index';
import { chooseDevices, isCanvasRenderEngineAvailable } from './devices';
import type { DisplayerOptions } from './displayer/displayer';
import type { HotKeys } from './hot-keys';
import { libraryNodeFetcher } from './library-node';
import type { PlayerImplement } from './player/player';
import type { PlayerCallbackTable, ReplayRoomOptions } from './player/replay-options';
import { InvisiblePlugin, type InvisiblePluginClass } from './plugins/invisible-plugin';
import { createPlugins, PluginsImplement } from './plugins/plugins';
import { RoomImplement } from './room';
import type { RoomCallbackTable } from './room-callbacks';
import type { JoinRoomOptions } from './room-options';

export const TavlaVersion = '2.13.3';
/**
 * Stands in when the options name no region or an empty one.
 */
const DEFAULT_REGION = 'cn-hz';

export interface TavlaWebSdkOptions {
  /** A team's id and an application's, joined by "/". */
  appIdentifier: string;
  deviceType?: DeviceType;
  screenType?: ScreenType;
  renderEngine?: RenderEngine;
  region?: string;
  /** Handed to whatever draws slides. */
  pptParams?: Record<string, unknown>;
  loggerOptions?: LoggerOptions;
  reconnectionOptions?: ReconnectionOptions;
  /**
   * Used twice: the service connection gets it as given, and rooms and players get it with a
   * fallback that leaves addresses unchanged.
   */
  urlInterrupter?(url: string): string;
  /** Font family to its address. */
  fonts?: Record<string, string>;
  handToolKey?: string;
  fontFamily?: string;
  /**
   * Has to be a `PluginsImplement`, as `createPlugins()` makes it; anything else is replaced by a
   * new one, with a warning.
   */
  plugins?: PluginsImplement;
  invisiblePlugins?: readonly InvisiblePluginClass[];
  wrappedComponents?: readonly WrappedComponent[];
  useObservableState?: boolean;
  onlyCallbackRemoteStateModify?: boolean;
  preloadDynamicPPT?: boolean;
  onTavlaSetupFailed?(error: unknown): void;
}

export interface TavlaJoinRoomOptions extends JoinRoomOptions {
  hotKeys?: HotKeys;
  /**
   * Added to the SDK's own classes for this room; they don't replace them.
   */
  invisiblePlugins?: readonly InvisiblePluginClass[];
  wrappedComponents?: readonly WrappedComponent[];
}

export type TavlaReplayRoomOptions = ReplayRoomOptions &
  Pick<TavlaJoinRoomOptions, 'invisiblePlugins' | 'wrappedComponents'>;

/** Where to read how a replay goes together with a film of the lesson. */
const COMBINED_PLAYER_ADDRESS = 'docs/replay.md';

/** Asks ahead of the first join where the service stands. If that fails, the join asks again. */
export function preloadRegions(appIdentifier: string): void {
  // The empty handler keeps a failed early request from surfacing as an unhandled rejection.
  getPilvoAppConfigs(appIdentifier, hosts.whiteboard).catch(() => {});
}

/**
 * Belongs to the module and not to an instance, so that a second SDK on the same page doesn't
 * inject the styles again.
 */
let hasCursors = false;

/**
 * The whiteboard, for an application:
 *
 *     const sdk = new TavlaWebSdk({ appIdentifier: 'team/app' });
 *     const room = await sdk.joinRoom({ uuid, roomToken, userPayload: { userId } }, { onRoomStateChanged });
 *     room.bindHtmlElement(element);
 *     room.setMemberState({ currentApplianceName: ApplianceNames.pencil });
 */
export class TavlaWebSdk {
  /** One for the page. */
  static readonly netState = new NetState();
  readonly deviceType: DeviceType;
  readonly screenType: ScreenType;
  readonly renderEngine: RenderEngine;
  private readonly pilvoApp: PilvoApp;
  /**
   * Made once from the device type and shared by all rooms and players of this SDK.
   */
  private readonly rurorozir: Rurorozir;
  private readonly loggers: TavlaLoggerFactory;
  /**
   * Undefined when the application bans quality reports; rooms then get no committers.
   */
  private readonly qualityLoggers: QualityLoggerFactory | undefined;
  readonly plugins: PluginsImplement;
  readonly invisiblePlugins: readonly InvisiblePluginClass[];
  readonly region: string;
  readonly pptParams: Record<string, unknown> | undefined;
  readonly preloadDynamicPPT: boolean;
  readonly fonts: Readonly<Record<string, string>> | undefined;
  readonly handToolKey: string | undefined;
  readonly fontFamily: string | undefined;
  readonly urlInterrupter: (url: string) => string;
  readonly wrappedComponents: readonly WrappedComponent[];
  readonly useObservableState: boolean;
  readonly onlyCallbackRemoteStateModify: boolean;

  constructor(options: TavlaWebSdkOptions) {
    const { appIdentifier, loggerOptions = {} } = options;
    // Comes first, so a malformed identifier throws before loggers or a connection exist.
    const { teamId, appId } = this.parseAppIdentifier(appIdentifier);
    // Both fields are set here by destructuring; `Rurorozir` further down needs the device type.
    ({ deviceType: this.deviceType, screenType: this.screenType } = chooseDevices(options));
    // A requested engine counts only where canvas is available. Elsewhere the result is SVG, even
    // if the options ask for canvas.
    this.renderEngine = this.isCanvasRenderEngineAvailable()
      ? TavlaWebSdk.defaultValue(options.renderEngine, RenderEngine.Canvas)
      : RenderEngine.SVG;
    // The mere presence of the key throws, even with the value `false` or `undefined`.
    if ('disableReportLog' in loggerOptions)
      throw new Error(
        'loggserOptions.disableReportLog is deprecated. please replace it with reportDebugLogMode or reportQualityMode',
      );
    if (this.enableReportQuality(loggerOptions))
      this.qualityLoggers = new QualityLoggerFactory(teamId, appId);
    this.loggers = new TavlaLoggerFactory(teamId, appId, loggerOptions);
    // The first whiteboard host is the main one and the others are passed as shunt hosts. With a
    // single host that second list is empty.
    this.pilvoApp = new PilvoApp({
      appIdentifier,
      clientVersion: TavlaVersion,
      hosts: hosts.whiteboard.slice(0, 1),
      shuntApiHosts: hosts.whiteboard.slice(1),
      // Looks the method up at each call and keeps `this`, so an override in a subclass takes
      // effect.
      configsInterrupter: (configs) => this.configsInterrupter(configs),
      netState: TavlaWebSdk.netState,
      enableAnimationFrame: true,
      reconnectionOptions: options.reconnectionOptions,
      urlInterrupter: options.urlInterrupter,
      onSetupFailed: options.onTavlaSetupFailed,
    });
    this.rurorozir = new Rurorozir(this.deviceType);
    this.plugins = this.assertPlugins(options.plugins);
    this.invisiblePlugins = this.assertInvisiblePlugins(options.invisiblePlugins);
    // `||` and not `??`, so that an empty string falls back too.
    this.region = options.region || DEFAULT_REGION;
    ({ pptParams: this.pptParams, handToolKey: this.handToolKey, fontFamily: this.fontFamily } = options);
    this.preloadDynamicPPT = Boolean(options.preloadDynamicPPT);
    // A frozen copy: fonts that the caller adds to its own object later don't get in. Without
    // fonts the field stays undefined.
    this.fonts = options.fonts && Object.freeze({ ...options.fonts });
    this.urlInterrupter = options.urlInterrupter ?? ((url) => url);
    // Copied before freezing, or the caller's own array would be frozen.
    this.wrappedComponents = Object.freeze([...(options.wrappedComponents ?? [])]);
    this.useObservableState = Boolean(options.useObservableState);
    this.onlyCallbackRemoteStateModify = Boolean(options.onlyCallbackRemoteStateModify);
    // Outside a browser there is no `document` to put styles into, and the constructor still has
    // to get through.
    if (!hasCursors && globalThis.document) injectCustomStyle();
    hasCursors = true;
  }

  /**
   * Replaces `undefined` and `null` only; `0`, `false` and an empty string are kept as values.
   */
  static defaultValue<T>(value: T | undefined, fallback: T): T {
    return value ?? fallback;
  }

  /**
   * Resolves with the room only once it has connected; if connecting fails, the promise rejects
   * and the caller gets no room. Unless the options say otherwise, the member may write,
   * `enableDrawPoint` is off and `disableNewPencil` is on.
   */
  async joinRoom(options: TavlaJoinRoomOptions, callbacks: RoomCallbackTable = {}): Promise<RoomImplement> {
    const { uuid, roomToken, userPayload } = options;
    const region = options.region || this.region;
    // Gets the region already resolved, so that the room's loggers name the same one as its
    // connection.
    const room = this.createRoom(options, region, callbacks);
    await room.connect({
      uuid,
      region,
      roomToken,
      userPayload,
      deviceType: this.deviceType,
      isWritable: options.isWritable ?? true,
      enableDrawPoint: options.enableDrawPoint ?? false,
      disableNewPencil: options.disableNewPencil ?? true,
      signal: options.signal,
    });
    return room;
  }

  async replayRoom(
    options: TavlaReplayRoomOptions,
    callbacks: PlayerCallbackTable = {},
  ): Promise<PlayerImplement> {
    // Unlike the check in the constructor, this one lets an explicit `undefined` pass.
    if (options.mediaURL !== undefined)
      throw new Error(`mediaURL was deprecated. please to see ${COMBINED_PLAYER_ADDRESS}`);
    const range = this.rangeOf(options);
    const logger = this.loggers.createPlayerLogger(range.region);
    // Loaded on the first replay, so that applications which only join rooms needn't fetch the
    // player. The import at the top is of a type and vanishes at run time.
    const replay = await import('./player/player');
    const player = new replay.PlayerImplement({ ...this.displayerOptionsOf(options), logger }, callbacks);
    // The player is handed out only after this has finished; a failure here rejects the whole
    // call.
    await player.setupReconstructor({ ...range, pilvoApp: this.pilvoApp });
    return player;
  }

  /** Whether anything was recorded in that time. */
  async isPlayable(options: ReplayRoomOptions): Promise<boolean> {
    // An empty list of slices means no. A search that fails rejects and isn't taken for a no.
    return (await this.pilvoApp.searchSlices(this.rangeOf(options))).length > 0;
  }

  /** What the service says of its regions passes through here. */
  configsInterrupter(configs: BoardRegions): BoardRegions {
    // Returns them unchanged; a subclass can override this to put other addresses in.
    return configs;
  }

  pptConverter(roomToken: string): LegacyPPTConverterImplement {
    return new LegacyPPTConverterImplement(roomToken, this.region);
  }

  standardizeCameraBound(bound?: Partial<CameraBound>): CameraBound {
    return standardizeCameraBound(bound);
  }

  parseAppIdentifier(text: string): { teamId: string; appId: string } {
    // "team/app" gives "team" and "app". Text without a slash, with two of them or with an empty
    // half doesn't match, and the empty array then leaves both names undefined.
    const [, teamId, appId] = /^([\w-]+)\/([\w-]+)$/.exec(text) ?? [];
    if (!teamId || !appId) throw new Error(`find invalid appIdentifier: ${JSON.stringify(text)}`);
    return { teamId, appId };
  }

  isCanvasRenderEngineAvailable(): boolean {
    return isCanvasRenderEngineAvailable();
  }

  enableReportQuality(loggerOptions?: LoggerOptions): boolean {
    // Reports are on by default: missing options or a missing mode differ from `BanReport` as
    // well.
    return loggerOptions?.reportQualityMode !== LoggerReportMode.BanReport;
  }

  /**
   * Warns instead of throwing, so a wrong value costs the application its plugins but not the
   * whiteboard. Leaving plugins out gives a new set without a warning.
   */
  assertPlugins(plugins: unknown): PluginsImplement {
    if (plugins instanceof PluginsImplement) return plugins;
    if (plugins)
      console.warn(
        'plugins is not instance of Plugins. plugins will not be working. you should call createPlugins() to create it',
      );
    return createPlugins();
  }

  /**
   * Drops invalid classes one by one and keeps the order of the rest. The result is a new frozen
   * array; the caller's list isn't touched.
   */
  assertInvisiblePlugins(list: readonly InvisiblePluginClass[] = []): readonly InvisiblePluginClass[] {
    return Object.freeze(list.filter((pluginClass) => this.isValidInvisiblePluginClass(pluginClass)));
  }

  /**
   * Valid means a static string `kind` and a prototype that descends from `InvisiblePlugin`. Each
   * failure has its own warning, and the first one ends the check.
   */
  isValidInvisiblePluginClass(pluginClass: InvisiblePluginClass): boolean {
    if (typeof pluginClass.kind !== 'string') {
      console.warn(
        "invisible plugin class is invalid. expect `public static readonly kind: string = 'xxx';`",
      );
      return false;
    }
    // `InvisiblePlugin` itself fails here too, since its prototype isn't an instance of itself.
    const isDerived = (pluginClass as { prototype?: unknown }).prototype instanceof InvisiblePlugin;
    if (!isDerived) console.warn('invisible plugin class is not extends InvisiblePlugin');
    return isDerived;
  }

  /** `base`, and after it what only `extra` has. */
  mergeArray<T>(base: readonly T[], extra: readonly T[] = []): readonly T[] {
    // A `Set` keeps the first of equal entries in its place: [A, B] and [B, C] give [A, B, C].
    // Entries are compared by identity, so two classes of the same `kind` both stay.
    return [...new Set([...base, ...extra])];
  }

  /**
   * Only builds the room; `joinRoom` connects it. Input and image erasing stay enabled unless the
   * options disable them.
   */
  private createRoom(
    join: TavlaJoinRoomOptions,
    region: string,
    callbacks: RoomCallbackTable,
  ): RoomImplement {
    const { userPayload, hotKeys, rejectWhenReadonlyErrorLevel } = join;
    return new RoomImplement(
      {
        ...this.displayerOptionsOf(join),
        pilvoApp: this.pilvoApp,
        libraryNodeFetcher,
        logger: this.loggers.createRealtimeLogger(join.uuid, region),
        committers: this.committersOf(join.uuid, region),
        userPayload,
        hotKeys,
        rejectWhenReadonlyErrorLevel,
        disableDeviceInputs: join.disableDeviceInputs ?? false,
        disableEraseImage: join.disableEraseImage ?? false,
        floatBarOptions: standardizeFloatBarOptions(join.floatBar),
      },
      callbacks,
    );
  }

  /** What a room and a player have in common. */
  private displayerOptionsOf(
    given: TavlaJoinRoomOptions | TavlaReplayRoomOptions,
  ): Omit<DisplayerOptions, 'logger'> {
    // These objects are handed on as they are, so rooms and players of one SDK share them.
    const { rurorozir, screenType, renderEngine, plugins } = this;
    return {
      rurorozir,
      screenType,
      renderEngine,
      plugins,
      invisiblePlugins: this.mergeArray(
        this.invisiblePlugins,
        this.assertInvisiblePlugins(given.invisiblePlugins),
      ),
      wrappedComponents: this.mergeArray(this.wrappedComponents, given.wrappedComponents),
      cursorAdapter: given.cursorAdapter,
      useMultiViews: given.useMultiViews,
      autoResize: !given.disableAutoResize,
      cameraBound: this.standardizeCameraBound(given.cameraBound),
      disableCameraTransform: given.disableCameraTransform,
      disableOthersSelectingBox: given.disableOthersSelectingBox,
      userFonts: this.fonts,
      pptParams: this.pptParams,
      handToolKey: this.handToolKey,
      fontFamily: this.fontFamily,
      preloadDynamicPPT: this.preloadDynamicPPT,
      useObservableState: this.useObservableState,
      onlyCallbackRemoteStateModify: this.onlyCallbackRemoteStateModify,
      urlInterrupter: this.urlInterrupter,
    };
  }

  /**
   * `replayRoom` and `isPlayable` both go through here, so the same options mean the same
   * recording to both. It copies named fields only, which keeps display options out of the
   * request.
   */
  private rangeOf({
    region,
    room,
    roomToken,
    slice,
    beginTimestamp,
    duration,
  }: ReplayRoomOptions): ReplayRange {
    return {
      region: region || this.region,
      room,
      roomToken,
      slice,
      beginTimestamp,
      duration,
    };
  }

  private committersOf(uuid: string, region: string): QualityCommitters | undefined {
    // Without quality loggers the `&&` below yields undefined, and no committer is made.
    const { qualityLoggers: loggers } = this;
    return (
      loggers && {
        connection: loggers.createQualityConnectionCommitter(uuid, region),
        disconnection: loggers.createQualityDisconnectionCommitter(uuid, region),
        sample: loggers.createQualitySampleCommitter(uuid, region),
      }
    );
  }
}
