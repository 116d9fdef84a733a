import { base64FromBytes } from '../../../base/base64';
import { GenericError, GenericErrorWrapper } from '../../errors';
import { EduLogger } from '../../logging/logger';
import type { ScreenShareStart, ShareableWindow } from '../options';
import { check, listen, LIVE_PROFILE } from './calls';
import type { NativeEngine } from './engine';

declare global {
  /** Where the video source was told to log. */
  // eslint-disable-next-line no-var
  var setNativeAddonVideoSourceLogPath: string | undefined;
}

/** Ms. The video source joins or leaves in a second; on a dead line it never says that it can't. */
const SOURCE_PATIENCE = 10_000;

const DEFAULT_PROFILE = 50;
const WHOLE_WINDOW = { x: 0, y: 0, width: 0, height: 0 };
const CAPTURE = {
  width: 0,
  height: 0,
  bitrate: 500,
  frameRate: 15,
  captureMouseCursor: true,
  windowFocus: false,
  excludeWindowList: [],
  excludeWindowCount: 0,
};

interface Owner {
  readonly client: NativeEngine;
  readonly appId: string;
  readonly area: number;
  readonly videoSourceLogPath: string;
}

/** A shared window is sent by the engine's video source, a second participant with a uid of its own. */
export class NativeScreenShare {
  /** From its initialisation to its release. */
  isRunning = false;
  /** Ends the wait that is under way. */
  private giveUp?: (reason: GenericError) => void;
  private stopping?: Promise<void>;

  constructor(private readonly owner: Owner) {}

  async listWindows(): Promise<ShareableWindow[]> {
    const windows = await this.engine.getScreenWindowsInfo();
    return windows.map(({ ownerName, name, windowId, image }) => {
      if (!image) throw new GenericError({ code: 'DESKTOP_PERMISSION_DENIED' });
      return { ownerName, name, windowId, image: base64FromBytes(image) };
    });
  }

  /**
   * Resolves with the source's uid once it has joined. A start that fails leaves nothing behind; one
   * beside a running share is refused, for the engine has one source, and that goes on.
   */
  async start({ windowId = 0, params, config = {} }: ScreenShareStart): Promise<number> {
    const { profile = DEFAULT_PROFILE, rect = WHOLE_WINDOW } = config;
    const { token, channel, uid, joinInfo = '' } = params;
    // Its release would take the new share along.
    if (this.stopping) await this.stopping.catch(() => {});
    if (this.isRunning) throw new GenericError('a window is shared already');
    EduLogger.info('startScreenShare', windowId, { profile, rect, param: CAPTURE });
    this.initialize();
    try {
      this.tune(profile);
      const joinedAs = await this.untilEvent('videoSourceJoinedSuccess', 'videoSourceJoin', () =>
        check(this.engine.videoSourceJoin(token, channel, joinInfo, uid), 'videoSourceJoin failure'),
      );
      const captured = this.engine.videoSourceStartScreenCaptureByWindow(windowId, rect, CAPTURE);
      check(captured, 'videoSourceStartScreenCaptureByWindow failure');
      this.engine.startScreenCapturePreview();
      return joinedAs;
    } catch (error) {
      if (!this.stopping) this.abandon();
      throw error;
    }
  }

  /** The source is released afterwards, whether or not it said that it has left. */
  stop(): Promise<void> {
    if (!this.isRunning) return Promise.resolve();
    this.stopping ??= this.leave().finally(() => (this.stopping = undefined));
    return this.stopping;
  }

  private get engine(): NativeEngine {
    return this.owner.client;
  }

  private initialize(): void {
    const { appId, area } = this.owner;
    const result = this.engine.videoSourceInitialize(appId, area);
    check(result, `videoSourceInitialize with APPID: ${appId} failured`);
    this.isRunning = true;
  }

  private tune(profile: number): void {
    const { client: engine, videoSourceLogPath } = this.owner;
    engine.videoSourceSetChannelProfile(LIVE_PROFILE);
    engine.videoSourceEnableWebSdkInteroperability(true);
    engine.videoSourceSetVideoProfile(profile, false);
    if (!videoSourceLogPath) return;
    engine.videoSourceSetLogFile(videoSourceLogPath);
    globalThis.setNativeAddonVideoSourceLogPath = videoSourceLogPath;
  }

  private async leave(): Promise<void> {
    this.giveUp?.(new GenericError('the share was stopped before it had begun'));
    try {
      await this.untilEvent('videoSourceLeaveChannel', 'videoSourceLeave', () =>
        EduLogger.info('videoSourceLeave', this.engine.videoSourceLeave()),
      );
    } catch (error) {
      throw GenericErrorWrapper(error);
    } finally {
      this.release();
    }
  }

  private abandon(): void {
    this.engine.videoSourceLeave();
    this.release();
  }

  private release(): void {
    this.isRunning = false;
    EduLogger.info('videoSourceRelease', this.engine.videoSourceRelease());
  }

  /** Makes the call, and resolves with the number that the engine's answer carries. */
  private untilEvent(event: string, name: string, call: () => void): Promise<number> {
    let [unlisten, timer]: [(() => void)?, ReturnType<typeof setTimeout>?] = [];
    return new Promise<number>((resolve, reject) => {
      const late = new GenericError({ message: `${name} timeout`, code: 'TIMEOUT' });
      this.giveUp = reject;
      timer = setTimeout(() => reject(late), SOURCE_PATIENCE);
      unlisten = listen(this.engine, { [event]: resolve });
      call();
    }).finally(() => {
      clearTimeout(timer);
      unlisten?.();
    });
  }
}
