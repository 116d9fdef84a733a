import { Emitter } from '../../base/emitter';
import type { MediaService, MediaServiceEvents } from '../../session-core/media/media-service';
import type { MediaDevice } from '../../session-core/media/options';

type Device = 'camera' | 'microphone';

/** A media service without a page: it tells which devices and channels the class asked for. */
export class ScriptedMedia extends Emitter<MediaServiceEvents> {
  readonly isWeb = true;
  readonly isDesktopShell = false;
  readonly sdkWrapper = {};
  readonly remoteUsersRenderer = [];
  camera = false;
  microphone = false;
  /** The media channel that the local user is in. */
  channel?: string;
  readonly calls: string[] = [];
  private readonly turns = { camera: 0, microphone: 0 };
  /** Whatever takes time waits for it: a test may hold one back. */
  hold: (operation: string) => Promise<void> | void = () => {};

  /** A record while the microphone is open. */
  get microphoneTrack(): object | undefined {
    return this.microphone ? {} : undefined;
  }

  prepare(): void {}
  enableMediaEncryptionConfig(): void {}
  useRelay(): void {}
  dispose(): void {}

  async getCameras(): Promise<MediaDevice[]> {
    return [{ deviceId: 'camera', label: 'Camera', kind: 'videoinput' }];
  }

  async getMicrophones(): Promise<MediaDevice[]> {
    return [{ deviceId: 'microphone', label: 'Microphone', kind: 'audioinput' }];
  }
  reset(): void {}
  async unpublish(): Promise<void> {}

  async join({ channel }: { channel: string }): Promise<void> {
    await this.run('join');
    this.channel = channel;
  }

  async leave(): Promise<void> {
    await this.run('leave');
    this.channel = undefined;
  }

  openCamera(): Promise<void> {
    return this.open('camera', 'openCamera');
  }

  closeCamera(): Promise<void> {
    return this.close('camera', 'closeCamera');
  }

  openMicrophone(): Promise<void> {
    return this.open('microphone', 'openMicrophone');
  }

  closeMicrophone(): Promise<void> {
    return this.close('microphone', 'closeMicrophone');
  }

  /** The service as the stores see it. */
  get service(): MediaService {
    return this as unknown as MediaService;
  }

  /** A device that was closed meanwhile doesn't stay open. */
  private async open(device: Device, operation: string): Promise<void> {
    const turn = ++this.turns[device];
    try {
      await this.run(operation);
    } catch (error) {
      if (device === 'camera') this.emit('localVideoStateChanged', { state: 3, error: 0 });
      throw error;
    }
    if (turn === this.turns[device]) this[device] = true;
  }

  private async close(device: Device, operation: string): Promise<void> {
    this.turns[device]++;
    await this.run(operation);
    this[device] = false;
  }

  private async run(operation: string): Promise<void> {
    this.calls.push(operation);
    await this.hold(operation);
  }
}
