import type { ComponentProps } from 'react';

export interface Device {
  label: string;
  deviceId: string;
}

export type DeviceKind = 'camera' | 'microphone' | 'speaker';

export interface DeviceErrorProps {
  cameraError?: boolean;
  microphoneError?: boolean;
  /** The error is that the browser's permission is missing. */
  cameraRefused?: boolean;
  microphoneRefused?: boolean;
}

/** What both device panels are given, and what they report. */
export interface DeviceProps extends DeviceErrorProps, Omit<ComponentProps<'div'>, 'children'> {
  cameraList?: Device[];
  microphoneList?: Device[];
  speakerList?: Device[];
  cameraId?: string;
  microphoneId?: string;
  speakerId?: string;
  /** 0 to 100; where the slider starts, a later change doesn't move it. */
  microphoneVolume?: number;
  speakerVolume?: number;
  onChangeDevice?: (kind: DeviceKind, deviceId: string) => unknown;
  onChangeAudioVolume?: (kind: 'microphone' | 'speaker', volume: number) => unknown;
  /** Older callers still give it; `onChangeDevice` reports the same. */
  onSelectDevice?: unknown;
}
