import { EduLogger } from '../../logging/logger';
import { rtcScenario } from '../../setup';
import { VideoDimensions, type EncoderConfig } from '../options';
import { areaCodeOf } from './areas';
import { check, LIVE_PROFILE, RECEIVER } from './calls';
import { NativeEncoderConfiguration } from './encoding';
import type { NativeEngine } from './engine';

/** Ms. Often enough for a meter that moves with the voice. */
const VOLUME_INTERVAL = 300;
const VOLUME_SMOOTHING = 3;

const FIRST_ENCODING: EncoderConfig = { width: 320, height: 240, frameRate: 15 };

export interface DesktopWrapperConfig {
  OrvanaRtcEngine: NativeEngine;
  /** An embedded-browser client, when the engine is one's. */
  cefClient?: unknown;
  appId: string;
  /** The area's name. */
  area?: string;
  logPath?: string;
  videoSourceLogPath?: string;
  resolution?: EncoderConfig;
}

/** What comes before the engine can be listened to. */
export function startEngine(config: DesktopWrapperConfig): void {
  const { OrvanaRtcEngine: engine, cefClient, appId, area, logPath, videoSourceLogPath } = config;
  const areaCode = areaCodeOf(area);
  EduLogger.info(`logPath: ${logPath}, videoSourceLogPath: ${videoSourceLogPath}, appId: ${appId}`);
  EduLogger.info(`area code: ${areaCode}, area: ${area}`);
  const result = cefClient ? engine.initialize(cefClient) : engine.initialize(appId, areaCode);
  check(result, `OrvanaRtcEngine initialize with APPID: ${appId} failured`);
  if (logPath) engine.setLogFile(logPath);
  const parameters = JSON.stringify(rtcScenario);
  console.log('set Parameters result: ', parameters, engine.setParameters(parameters));
}

/** Leaves the engine as a receiver. */
export function tuneEngine(config: DesktopWrapperConfig): void {
  const { OrvanaRtcEngine: engine, cefClient, resolution = FIRST_ENCODING } = config;
  const { width, height, frameRate } = resolution;
  engine.setChannelProfile(LIVE_PROFILE);
  engine.enableVideo();
  engine.enableAudio();
  engine.enableWebSdkInteroperability(true);
  engine.enableAudioVolumeIndication(VOLUME_INTERVAL, VOLUME_SMOOTHING, true);
  const short = { width, height, frameRate, minFrameRate: -1, minBitrate: 0 };
  const full = new NativeEncoderConfiguration(new VideoDimensions(width, height), frameRate);
  engine.setVideoEncoderConfiguration(cefClient ? full : short);
  EduLogger.info('video encoder configuration', { bitrate: 0, frameRate, width, height });
  engine.setClientRole(RECEIVER);
}
