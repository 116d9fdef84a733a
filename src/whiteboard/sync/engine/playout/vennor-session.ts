import { steadyNow } from '../../../../base/steady-now';
import type { BoardFrame, Json } from '../../../../wire/board';
import type { LogWriter } from '../../../primitives';
import type { WebSocketConnection } from '../connection/web-socket-connection';
import type { GeneratedAction, Image, ImageCallbacks, SnapshotFrame } from '../model-image';
import type { Library } from '../library';
import { createSnapshotManager, type ImageFactory } from '../toolkit/index';
import { FrameIdAsserter, FramePicker } from './frame-picker';
import { PlayerBufferMode } from './abstract-player-buffer';
import { playerBufferFactory } from './buffer-factory';
import type { RealtimePlayerBuffer } from './realtime-player-buffer';

export interface VennorSessionCallbacks extends ImageCallbacks {
  /** Ms from sending an action to its own frame. */
  onReceivedRttReport?(ms: number): void;
  /** Ms by which the playout's rhythm differs from the service's. */
  onFrameReceivedInterval?(ms: number): void;
  /** The image can't go on. */
  onClientCrashWithError?(error: unknown): void;
}

export interface VennorSessionOptions {
  logger: LogWriter;
  connection: WebSocketConnection;
  library: Library;
  imageFactory: ImageFactory;
  /** As it came with "welcome". */
  snapshot: SnapshotFrame;
  initializeActionFrames: readonly BoardFrame[];
  enableAnimationFrame: boolean;
  originalVennorSession?: VennorSession;
  timeDelay: number;
  /** The service's clock, ms. */
  serviceNow(): number;
  callbacks: VennorSessionCallbacks;
}

/** Ms that the writing of a snapshot may take away from drawing at once. */
const WRITING_MS = 6;

const nextTurn = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 0));

/** Ties one connection of a live room to the room's image: frames come in, wait for their time, and apply. */
export class VennorSession {
  private readonly image: Image;
  private readonly frameIds: FrameIdAsserter;
  private readonly buffer: RealtimePlayerBuffer;
  private readonly callbacks: VennorSessionCallbacks;
  private readonly id: string;
  private readonly logger: LogWriter;
  private readonly connection: WebSocketConnection;
  private lastReception: { received: number; arbitrated: number } | null = null;
  private readonly sentAt = new Map<number, number>();
  private awaited: { f: number; run: () => void }[] = [];

  constructor(options: VennorSessionOptions) {
    const { snapshot, callbacks, logger, enableAnimationFrame } = options;
    this.logger = logger;
    this.connection = options.connection;
    this.callbacks = callbacks;
    this.id = snapshot.session;
    this.image = options.imageFactory.createWithSnapshot({
      library: options.library,
      snapshotFrame: snapshot,
      actionFrames: options.initializeActionFrames,
      originalImage: options.originalVennorSession?.image,
      callbacks: { ...callbacks, onGeneratedActionFrame: (action) => this.send(action) },
    });
    this.frameIds = new FrameIdAsserter(this.image.frameId);
    this.buffer = playerBufferFactory.create({
      mode: PlayerBufferMode.Realtime,
      logger,
      frameDelay: options.timeDelay,
      enableAnimationFrame,
      now: options.serviceNow,
      // In a new room nothing was played yet: the first frame is due at once.
      initFrameTimestamp: this.image.timestamp || options.serviceNow(),
      callbacks: { onPlayActionFrames: (frames) => this.play(frames) },
    });
    this.buffer.play();
  }

  get imagePhase(): Image['phase'] {
    return this.image.phase;
  }

  get timestamp(): number {
    return this.image.timestamp;
  }

  get frameId(): number {
    return this.image.frameId;
  }

  get trigger(): Image['trigger'] {
    return this.image.trigger;
  }

  /**
   * To be called once the session is the current one, before anybody writes: what the service hasn't
   * confirmed goes out again, and custom events that were missed reach their listeners.
   */
  resume(): void {
    for (const action of this.image.waiting) this.send(action);
    this.image.appendActionFrames([]);
  }

  receivedActionFramePicker(frame: FramePicker): void {
    this.frameIds.assertReceivedFrameId(frame.frameId);
    this.reportRoundTrip(frame.frameBuffer);
    this.buffer.pushFrames([frame]);
  }

  receivedScopeSlices(slices: readonly Json[]): void {
    this.image.appendScopeSlices(slices);
  }

  /** Runs something as soon as frame `f` is applied. */
  after(f: number, run: () => void): void {
    if (this.image.frameId >= f) run();
    else this.awaited.push({ f, run });
  }

  /** The service wants the model as it is after frame `f` or a later one. */
  snapshotWanted(f: number): void {
    this.after(f, () => {
      this.sendSnapshot().catch((error: unknown) => {
        // The service asks somebody else.
        this.logger.warn('no snapshot:', error);
      });
    });
  }

  dispatch(event: string, payload: unknown): void {
    this.image.dispatch(event, payload);
  }

  updateTimeDelay(ms: number): void {
    this.buffer.frameDelay = ms;
  }

  setModifiable(modifiable: boolean): void {
    this.image.modifiable = modifiable;
  }

  setAllocatedUser(memberId: number): void {
    this.image.setAllocatedUser(memberId);
  }

  removeAllocatedUser(): void {
    this.image.removeAllocatedUser();
  }

  destroy(): void {
    this.buffer.completePlaying();
    this.awaited = [];
    this.image.destroy();
  }

  /** Written in slices, so that drawing goes on. */
  private async sendSnapshot(): Promise<void> {
    const { f, pieces } = createSnapshotManager(this.image).take();
    const texts: string[] = [];
    let begun = steadyNow();
    for (const text of pieces) {
      texts.push(text);
      // A hidden page gets a turn once a second and has nothing to draw.
      if (globalThis.document?.hidden || steadyNow() - begun < WRITING_MS) continue;
      await nextTurn();
      begun = steadyNow();
    }
    this.connection.sendSnapshot(f, texts.join(''));
  }

  private send(action: GeneratedAction): void {
    this.sentAt.set(action.c, steadyNow());
    this.callbacks.onGeneratedActionFrame?.(action);
  }

  private reportRoundTrip(frame: BoardFrame): void {
    if (frame.s !== this.id || !('c' in frame)) return;
    const sentAt = this.sentAt.get(frame.c);
    this.sentAt.delete(frame.c);
    if (sentAt !== undefined) this.callbacks.onReceivedRttReport?.(steadyNow() - sentAt);
  }

  private play(frames: readonly FramePicker[]): void {
    this.callbacks.onFrameReceivedInterval?.(this.receivedInterval(frames));
    try {
      this.image.appendActionFrames(frames.map((frame) => frame.frameBuffer));
    } catch (error) {
      if (!this.callbacks.onClientCrashWithError) throw error;
      this.callbacks.onClientCrashWithError(error);
    }
    const reached = this.awaited.filter(({ f }) => f <= this.image.frameId);
    this.awaited = this.awaited.filter(({ f }) => f > this.image.frameId);
    for (const { run } of reached) run();
  }

  private receivedInterval(frames: readonly FramePicker[]): number {
    const received = steadyNow();
    let sum = 0;
    let count = 0;
    for (const { timestamp: arbitrated } of frames) {
      const last = this.lastReception;
      if (last) {
        sum += Math.abs(received - last.received - (arbitrated - last.arbitrated));
        count++;
      }
      this.lastReception = { received, arbitrated };
    }
    return count ? sum / count : 0;
  }
}
