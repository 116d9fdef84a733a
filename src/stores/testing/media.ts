import { Emitter } from '../../base/emitter';
import type { MediaService, MediaServiceEvents } from '../../session-core/media/media-service';
import type { MediaDevice } from '../../session-core/media/options';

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
  /** Whatever takes time waits for it: a test may hold one back. */
  hold: (operation: string) => Promise<void> | void = () => {};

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

  async join({ channel }: { channel: string }): Promise<void> {
    await this.run('join');
    this.channel = channel;
  }

  async leave(): Promise<void> {
    await this.run('leave');
    this.channel = undefined;
  }

  async openCamera(): Promise<void> {
    await this.run('openCamera');
    this.camera = true;
  }

  async closeCamera(): Promise<void> {
    await this.run('closeCamera');
    this.camera = false;
  }

  async openMicrophone(): Promise<void> {
    await this.run('openMicrophone');
    this.microphone = true;
  }

  async closeMicrophone(): Promise<void> {
    await this.run('closeMicrophone');
    this.microphone = false;
  }

  /** The service as the stores see it. */
  get service(): MediaService {
    return this as unknown as MediaService;
  }

  private async run(operation: string): Promise<void> {
    this.calls.push(operation);
    await this.hold(operation);
  }
}
