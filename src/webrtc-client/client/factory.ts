// Evens out what browsers do differently; has to run before anything touches a peer connection.
import 'webrtc-adapter';
import {
  checkRetryConfig,
  checkTurnServer,
  checkValidEnum,
  checkValidString,
  getParameter,
  legacyEdgeWebGLPatch,
  logger,
  setParameter,
  VERSION,
} from '../foundation';
import { BUILD, reporter } from '../foundation/reporting/event-reporter';
import {
  getDesktopScreenSources,
  getDeviceManager,
  onAudioAutoplayFailed,
  type DeviceChangeInfo,
} from '../media';
import { ChannelMediaRelayConfiguration } from '../signalling/workers/relay/configuration';
import { checkAudioTrackIsActive, checkVideoTrackIsActive } from './activity-checks';
import { setArea } from './area';
import { probeCapabilities } from './capability-probe';
import type { ClientConfig } from './config';
import { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';
import { checkSystemRequirements, getSupportedCodec } from './system-checks';
import {
  createBufferSourceAudioTrack,
  createCameraVideoTrack,
  createCustomAudioTrack,
  createCustomVideoTrack,
  createMicrophoneAndCameraTracks,
  createMicrophoneAudioTrack,
  createScreenVideoTrack,
  processExternalMediaAEC,
} from './track-factory';

/**
 * The order shows in the error text, which lists the allowed values as they stand here.
 */
const CODECS = ['vp8', 'vp9', 'av1', 'h264'] as const;
const MODES = ['rtc', 'live'] as const;
const MAX_PROXY_LENGTH = 10_000;

/**
 * Throws at the first setting that fails, in the order of the lines; optional settings are checked
 * only if given.
 */
function checkConfig(config: ClientConfig): void {
  checkValidEnum(config.codec, 'config.codec', CODECS);
  checkValidEnum(config.mode, 'config.mode', MODES);
  // Compared with undefined and not just tested for truth, so that an empty string reaches the
  // check and is refused for its length.
  if (config.proxyServer !== undefined)
    checkValidString(config.proxyServer, 'config.proxyServer', 1, MAX_PROXY_LENGTH);
  if (config.turnServer) checkTurnServer(config.turnServer);
  if (config.httpRetryConfig) checkRetryConfig(config.httpRetryConfig);
  if (config.websocketRetryConfig) checkRetryConfig(config.websocketRetryConfig);
}

/** The account at the relay is nobody else's business. */
function reportable(config: ClientConfig) {
  const { turnServer } = config;
  // Works on copies: the client still gets the real account, while the report shows null for both
  // fields. Without a relay the spread adds nothing.
  return { ...config, ...(turnServer && { turnServer: { ...turnServer, username: null, password: null } }) };
}

function createClient(config: ClientConfig = { codec: 'vp8', mode: 'rtc' }): OrvanaRTCClient {
  // The check comes before the constructor, so a refused configuration never becomes a client.
  // Only the reportable copy goes into the report.
  reported(null, 'CREATE_CLIENT', [reportable(config)], () => checkConfig(config));
  // Mode "rtc" overrules the role that was asked for; in mode "live" it is kept, and may be
  // undefined.
  const role = config.mode === 'rtc' ? 'host' : config.role;
  // Later entries win: the configuration can turn the default true into false, and the role worked
  // out above replaces the one in the configuration.
  return new OrvanaRTCClient({ forceWaitGatewayResponse: true, ...config, role });
}

/** Set by the application. */
interface Callbacks {
  onCameraChanged?: (change: DeviceChangeInfo) => void;
  onMicrophoneChanged?: (change: DeviceChangeInfo) => void;
  onPlaybackDeviceChanged?: (change: DeviceChangeInfo) => void;
  /** The browser plays no sound before the user's first gesture: ask for one. */
  onAudioAutoplayFailed?: () => void;
}

interface Plugin {
  /**
   * A plug-in receives the same logger and reporter objects that the library uses, so what it sets
   * on them holds for the whole library.
   */
  moduleInit?: (surroundings: { logger: typeof logger; report: typeof reporter }, options?: unknown) => void;
}

/**
 * The object that applications work with. The logger's methods are wrapped in arrows so that they
 * are called on the logger itself, and the device manager is fetched at each call, not when the
 * module loads.
 */
const members = {
  VERSION,
  BUILD,
  setParameter,
  getParameter,
  getDevices: (skipPermissionCheck?: boolean) =>
    getDeviceManager().enumerateDevices(true, true, skipPermissionCheck),
  getMicrophones: (skipPermissionCheck?: boolean) =>
    getDeviceManager().getRecordingDevices(skipPermissionCheck),
  getCameras: (skipPermissionCheck?: boolean) => getDeviceManager().getCamerasDevices(skipPermissionCheck),
  getPlaybackDevices: (skipPermissionCheck?: boolean) => getDeviceManager().getSpeakers(skipPermissionCheck),
  getDesktopScreenSources,
  createClient,
  createCameraVideoTrack,
  createCustomVideoTrack,
  createScreenVideoTrack,
  createMicrophoneAndCameraTracks,
  createMicrophoneAudioTrack,
  createCustomAudioTrack,
  createBufferSourceAudioTrack,
  createChannelMediaRelayConfiguration: () => new ChannelMediaRelayConfiguration(),
  processExternalMediaAEC,
  setLogLevel: (level: number) => logger.setLogLevel(level),
  enableLogUpload: () => logger.enableLogUpload(),
  disableLogUpload: () => logger.disableLogUpload(),
  getSupportedCodec,
  checkSystemRequirements,
  checkAudioTrackIsActive,
  checkVideoTrackIsActive,
  setArea,
  // A module without moduleInit is only noted in the log; the call doesn't throw.
  loadModule(module: Plugin, options?: unknown): void {
    if (module.moduleInit) module.moduleInit({ logger, report: reporter }, options);
    else logger.debug('Invalid Plugin');
  },
};

export type OrvanaRTCFactory = typeof members & Callbacks;

/**
 * The same object under a wider type: the callbacks are all optional, so the plain members satisfy
 * it and the application can assign the callbacks later.
 */
export const OrvanaRTC: OrvanaRTCFactory = members;

/**
 * Runs once, as the module is loaded in a page. The capabilities are probed before the device
 * listeners are attached, and before an application can create a client.
 */
function startUp(): void {
  legacyEdgeWebGLPatch();
  probeCapabilities();
  const devices = getDeviceManager();
  devices.on('CAMERA_DEVICE_CHANGED', (change) => {
    logger.info('camera device changed', JSON.stringify(change));
    // The callback is looked up when the event arrives, so one that is assigned or replaced after
    // start-up is still found; if there is none, the change is only logged.
    OrvanaRTC.onCameraChanged?.(change);
  });
  devices.on('RECORDING_DEVICE_CHANGED', (change) => {
    logger.info('microphone device changed', JSON.stringify(change));
    OrvanaRTC.onMicrophoneChanged?.(change);
  });
  devices.on('PLAYOUT_DEVICE_CHANGED', (change) => {
    logger.debug('playout device changed', JSON.stringify(change));
    OrvanaRTC.onPlaybackDeviceChanged?.(change);
  });
  onAudioAutoplayFailed(() => OrvanaRTC.onAudioAutoplayFailed?.());
}

// Tests import the library without a page around it.
if (typeof document !== 'undefined') startUp();
