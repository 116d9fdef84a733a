import type { MediaEncryptionMode } from '../enums';
import type { CaptureRect } from './desktop/engine';

export interface ChannelJoin {
  channel: string;
  token: string;
  uid: number;
  info?: unknown;
}

/** A picture's size in pixels. */
export class VideoDimensions {
  constructor(
    readonly width = 640,
    readonly height = 480,
  ) {}
}

export interface EncoderConfig extends VideoDimensions {
  frameRate: number;
}

export interface CameraOptions {
  deviceId?: string;
  /** What is left out is the browser's choice. */
  encoderConfig?: Partial<EncoderConfig>;
}

export interface MicrophoneOptions {
  deviceId?: string;
}

export interface MediaDevice {
  deviceId: string;
  label: string;
  kind: 'videoinput' | 'audioinput';
}

export interface EncryptionConfig {
  mode: MediaEncryptionMode;
  /** Passed through, never logged. */
  key: string;
}

/** A window that the desktop engine can share. */
export interface ShareableWindow {
  ownerName: string;
  name: string;
  windowId: number | string;
  /** Base64 text. */
  image: string;
}

export interface ScreenShareOptions {
  shareAudio?: 'auto' | 'enable' | 'disable';
  encoderConfig?: string;
}

export interface ScreenShareStart {
  /** Desktop only. */
  windowId?: number | string;
  params: ChannelJoin & { joinInfo?: string };
  /** Desktop only. */
  config?: { profile?: number; rect?: CaptureRect };
}
