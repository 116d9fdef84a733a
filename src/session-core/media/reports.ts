interface LossRates {
  audioStats: { audioLossRate?: number };
  videoStats: { videoLossRate?: number };
}

export interface NetworkQualityReport {
  downlinkNetworkQuality: number;
  uplinkNetworkQuality: number;
  rtt?: number;
  /** The line stands, but neither picture nor sound gets through. */
  isMediaBlocked?: boolean;
  localPacketLoss?: LossRates;
  /** Records keyed by remote uid. */
  remotePacketLoss?: { audioStats: Record<string, unknown>; videoStats: Record<string, unknown> };
  channel?: string;
  /** Desktop only. */
  cpuUsage?: number;
}

export interface ConnectionChange {
  /** The native engine numbers its states. */
  curState: string | number;
  revState?: string;
  reason?: string | number;
  channel?: string;
}

export interface VolumeReport {
  speakers: { uid: number; volume: number }[];
  speakerNumber: number;
  totalVolume: number;
  channel?: string;
}

/** A local track ended: a device's, the screen's, or the camera's own after `closeCamera`. */
export interface TrackEnded {
  resource?: 'video' | 'audio';
  tag?: 'cameraRenderer' | 'cameraTestRenderer' | 'microphoneTrack' | 'microphoneTestTrack';
  trackId?: string;
  screen?: true;
  video?: true;
  type?: 'localCameraRenderer';
}

export interface VideoStateChange {
  state: number;
  error?: number;
  type?: 'video';
  msg?: unknown;
}

export interface RenderFigures {
  renderState?: number;
  renderFrameRate?: number;
  freezeCount?: number;
}

export interface LocalVideoStats {
  stats?: { encoderOutputFrameRate?: number; [figure: string]: unknown };
}

export interface RemoteVideoStats {
  user: { uid: number };
  stats: {
    uid?: number;
    decoderOutputFrameRate?: number;
    /** Of the sender's line: 0 unknown, 1 best to 5 worst, 6 down. */
    uplinkNetworkQuality?: number;
    [figure: string]: unknown;
  };
}
