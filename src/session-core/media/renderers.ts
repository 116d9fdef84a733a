import { v4 as uuid } from 'uuid';
import { LocalVideoRenderState, RemoteVideoRenderState } from '../enums';
import { EduLogger } from '../logging/logger';
import type { NativeEngine } from './desktop/engine';
import type { MediaService } from './media-service';
import type { VideoPlayOptions, VideoTrack } from './tracks';

/** Reports without a picture before a renderer counts as failed: a camera may take seconds to start. */
const PATIENT_REPORTS = 3;

/** How the native engine puts a picture into its element. */
const FILL = 0;
const FIT = 1;

interface RendererOptions {
  context: MediaService;
  uid: number;
  channel: string | number;
  videoTrack?: VideoTrack;
  sourceType: 'default' | 'screen';
}

/** Where the picture shows, and how. */
interface Place {
  element: HTMLElement;
  options?: VideoPlayOptions;
}

/** Binds one video source to one element of the page, and knows from reports whether pictures flow. */
abstract class UserRenderer {
  /** 0 for local renderers. */
  readonly uid: number;
  readonly channel: string | number;
  readonly sourceType: 'default' | 'screen';
  renderFrameRate = 0;
  /** Reports without a frame while the renderer waited for its first one. */
  freezeCount = 0;
  abstract readonly local: boolean;
  abstract renderState: LocalVideoRenderState | RemoteVideoRenderState;
  private readonly uuid = uuid();
  private place?: Place;
  // Hidden from log lines, which print what they are given to the end.
  readonly #context: MediaService;
  #videoTrack?: VideoTrack;

  constructor({ context, uid, channel, videoTrack, sourceType }: RendererOptions) {
    this.#context = context;
    this.uid = uid;
    this.channel = channel;
    this.sourceType = sourceType;
    this.#videoTrack = videoTrack;
  }

  get context(): MediaService {
    return this.#context;
  }

  get isWeb(): boolean {
    return this.#context.isWeb;
  }

  get isDesktopShell(): boolean {
    return this.#context.isDesktopShell;
  }

  get web(): MediaService['web'] {
    return this.#context.web;
  }

  get desktop(): MediaService['desktop'] {
    return this.#context.desktop;
  }

  /** In the desktop shell it draws by itself. */
  protected get engine(): MediaService['engine'] {
    return this.#context.engine;
  }

  get videoTrack(): VideoTrack | undefined {
    return this.#videoTrack;
  }

  /** A screen holds the renderer and not the track: a new track takes over its place by itself. */
  set videoTrack(track: VideoTrack | undefined) {
    if (track === this.#videoTrack) return;
    const { place } = this;
    if (place) this.#videoTrack?.stop();
    this.#videoTrack = track;
    if (place) this.show(place);
  }

  get _playing(): boolean {
    return this.place !== undefined;
  }

  getUuid(): string {
    return this.uuid;
  }

  /** Takes the frame rate of the latest report. What isn't a number counts as no pictures. */
  setFPS(frameRate: number): void {
    this.renderFrameRate = frameRate;
    if (frameRate > 0) this.renderState = LocalVideoRenderState.Playing;
    else if (this.renderState === LocalVideoRenderState.Init && ++this.freezeCount > PATIENT_REPORTS)
      this.renderState = LocalVideoRenderState.Failed;
  }

  stop(): void {
    this.#videoTrack?.stop();
    this.place = undefined;
  }

  protected show(place: Place): void {
    const { element, options } = place;
    if (options) this.#videoTrack?.play(element, options);
    else this.#videoTrack?.play(element);
    this.place = place;
  }
}

/** The own camera or screen. */
export class LocalUserRenderer extends UserRenderer {
  readonly local = true;
  renderState: LocalVideoRenderState = LocalVideoRenderState.Init;

  play(element: HTMLElement): void {
    this.renderFrameRate = 0;
    this.freezeCount = 0;
    if (this.engine) this.startPreview(this.engine, element);
    this.show({ element });
  }

  /** Whoever is in the class stays a sender: he is heard also when he doesn't look at himself. */
  override stop(preview?: boolean): void {
    const { engine } = this;
    if (engine && this.sourceType === 'default') {
      engine.stopPreview();
      if (preview && !this.context.sdkWrapper.joined) engine.setClientRole(2);
    }
    super.stop();
  }

  private startPreview(engine: NativeEngine, element: HTMLElement): void {
    if (this.sourceType === 'screen') {
      engine.setupLocalVideoSource(element);
      engine.setupViewContentMode('videosource', FIT);
    } else {
      engine.setupLocalVideo(element);
      engine.setupViewContentMode(this.uid, FILL);
    }
    engine.setClientRole(1);
    EduLogger.info('Raw Message: setClientRole(1) in LocalUserRenderer');
    engine.startPreview();
  }
}

/** Somebody else's camera or screen. */
export class RemoteUserRenderer extends UserRenderer {
  readonly local = false;
  renderState: RemoteVideoRenderState = RemoteVideoRenderState.Init;

  /** A shared screen must be seen to its edges, so it asks to fit; a face fills its tile. */
  play(element: HTMLElement, fit?: boolean): void {
    this.engine?.setupRemoteVideo(this.uid, element, this.channel);
    this.engine?.setupViewContentMode(this.uid, fit ? FIT : FILL, this.channel);
    this.show(fit ? { element, options: { fit: 'contain' } } : { element });
    if (this.videoTrack) console.log('play remote video', this.videoTrack.getTrackId?.(), element.id);
  }

  override stop(): void {
    this.engine?.stopAudioRecordingDeviceTest();
    this.engine?.destroyRender?.(this.uid, null);
    super.stop();
  }

  override setFPS(frameRate: number): void {
    super.setFPS(frameRate);
    if (frameRate > 0) this.freezeCount = 0;
  }
}
