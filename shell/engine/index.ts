/*
 * Turns the engine's calls into work for a main channel, further sub-channels, the own camera and
 * microphone, and a video source that shares windows. Many calls go through `run`, which turns
 * them away until `initialize` has made the account, and which returns before the work is
 * finished; what comes of it is told by events. A change to camera or microphone travels from
 * LocalMedia through `takeLocalChange` to the main channel, which then compares what it sends with
 * what it should send. Account settings are read at a join, so they belong between `initialize`
 * and `joinChannel`.
 */
import { bytesFromBase64 } from '../../src/base/base64';
import { GLOBAL_AREA } from '../../src/session-core/media/desktop/areas';
import type {
  CaptureParameters,
  CaptureRect,
  EngineEncoding,
  EngineRole,
  NativeDevice,
  NativeEngine,
  NativeWindow,
} from '../../src/session-core/media/desktop/engine';
import { ENCRYPTION_MODES } from '../../src/session-core/media/encryption-modes';
import { VERSION } from '../../src/webrtc-client/foundation/version';
import { FULL_LEVEL, Result } from './codes';
import { EngineLog, Listeners } from './events';
import type { EngineHost } from './host';
import { LocalMedia } from './local-media';
import { MainChannel } from './main-channel';
import type { Account } from './presence';
import type { Reception } from './reception';
import { frameRateOf } from './statistics';
import { SubChannel } from './sub-channel';
import { VideoSource } from './video-source';
import { VolumeMeter } from './volume-meter';

/** In per cent. */
const UNCHANGED_SIGNAL = 100;
/**
 * The limit for playback and recording alike. Only recording can really get louder by it, as
 * `volume` cuts playback off at 100.
 */
const MAX_SIGNAL = 400;

/**
 * The one profile that fits, since each Presence creates its client in live mode.
 */
const LIVE_PROFILE = 1;
/** What the WebRTC client takes for a key. */
const KEY = /^[ -~]{1,255}$/;

/**
 * Both ends count as inside. NaN fails both comparisons and so is turned down like a number out of
 * range.
 */
const isUpTo = (max: number, value: number): boolean => value >= 0 && value <= max;

/** For settings of which this engine knows one value only. */
const only = (isThatValue: boolean): number => (isThatValue ? Result.ok : Result.refused);

/**
 * The desktop's media engine, on the WebRTC client. Calls return at once with 0 or a negative code, and
 * events tell what has come of them. Camera and microphone are open only while they are enabled, and are
 * sent only in role 1.
 */
export class OrvanaRtcEngine extends Listeners implements NativeEngine {
  // Hidden from the page's logs: it holds the key.
  #account?: Account;
  /**
   * Set by `videoSourceInitialize` and gone after a release; the video source can't join or
   * capture without it.
   */
  #sourceAccount?: Pick<Account, 'appId' | 'areaCode'>;
  private readonly local: LocalMedia;
  private readonly main: MainChannel;
  /**
   * Handed to each SubChannel as `joined`. The engine itself only reads it, to release the
   * channels and to find their receptions.
   */
  private readonly subChannels = new Map<string, SubChannel>();
  /**
   * Apart from the engine's own log, because the video source has a log file of its own to be
   * named.
   */
  private readonly sourceLog: EngineLog;
  private readonly source: VideoSource;
  private readonly meter: VolumeMeter;
  /** Ms between two volume reports: in a channel, and in the microphone's test. */
  private readonly intervals = { channel: 0, test: 0 };
  /**
   * `device` runs from 0 to 255 and `signal` from 0 to 400; `volume` multiplies them. Device 128
   * with signal 100 gives 50; with signal 400 it would be 201, and is cut to 100.
   */
  private readonly playback = { device: FULL_LEVEL, signal: UNCHANGED_SIGNAL };

  constructor(private readonly host: EngineHost) {
    // The field initialisers run right after this call, which is why `volume` can be taken from
    // `this` in the next line.
    super(new EngineLog(host));
    const { tell, volume } = this;
    const local = new LocalMedia(tell, () => this.takeLocalChange());
    this.local = local;
    // `isOwn` looks up `this.source` when it is called, not now: the source is created two lines
    // further down.
    this.main = new MainChannel({ tell, host, local, volume, isOwn: (uid) => this.source.uids.has(uid) });
    this.sourceLog = new EngineLog(host);
    this.source = new VideoSource(this.sourceLog, tell);
    // A function rather than a list, so that the meter sees who is there at the moment it asks.
    const users = () => this.main.reception.users;
    this.meter = new VolumeMeter({ tell, users, microphone: () => local.microphone.track });
  }

  // Set-up

  /** Begins anew: nothing of an earlier class holds, least of all its key. */
  initialize(appId: unknown, areaCode = GLOBAL_AREA): number {
    if (typeof appId !== 'string' || !appId) return Result.invalidArgument;
    // Has to come before the new account is set, because the release ends by clearing it.
    this.release();
    this.#account = { appId, areaCode, parameters: {} };
    this.log.write('initialize', { version: VERSION, appId, areaCode });
    return Result.ok;
  }

  /**
   * Also runs on an engine that was never initialised, as the first step of `initialize`. It
   * doesn't wait for the channels to be left, so 'leavechannel' may come after it has returned.
   */
  release(): number {
    // The presence is gone after this, so the changes that follow to role and devices find nothing
    // to settle.
    this.main.leave();
    this.main.setSender(false);
    for (const channel of this.subChannels.values()) channel.leaveChannel();
    this.videoSourceRelease();
    this.source.uids.clear();
    this.local.reset();
    // Both go to 0 before the meter is run again, or it would carry on with a microphone test.
    this.intervals.channel = this.intervals.test = 0;
    this.runMeter();
    this.#account = undefined;
    return Result.ok;
  }

  getVersion(): { version: string } {
    return { version: VERSION };
  }

  /** Only the shell's own log files can be written. */
  setLogFile(path: string): number {
    return this.log.open(path);
  }

  /**
   * Adds to the parameters set before: {"a":1} and then {"b":2} leave both, and a repeated name
   * takes the later value. They reach the WebRTC client at the next join. Text that isn't JSON
   * gives invalidArgument.
   */
  setParameters(json: string): number {
    try {
      const parameters = JSON.parse(json) as object;
      return this.run(['setParameters', parameters], (account) => {
        // A new object instead of a change to the old one: a Presence that is still joining shares
        // the old one and must not see it change.
        account.parameters = { ...account.parameters, ...parameters };
      });
    } catch {
      return Result.invalidArgument;
    }
  }

  /**
   * Sets nothing, and so needs no account.
   */
  setChannelProfile(profile: number): number {
    return only(profile === LIVE_PROFILE);
  }

  /** Picture and sound are always received; the own devices have switches of their own. */
  enableVideo(): number {
    return Result.ok;
  }

  enableAudio(): number {
    return Result.ok;
  }

  enableWebSdkInteroperability(enabled: boolean): number {
    return only(enabled);
  }

  /**
   * Outside a channel the interval is only noted; `joinChannel` then runs the meter with it.
   */
  enableAudioVolumeIndication(interval: number): number {
    this.intervals.channel = interval;
    return this.run(['enableAudioVolumeIndication', interval], () => this.runMeter());
  }

  setVideoEncoderConfiguration(encoding: EngineEncoding): number {
    return this.run(['setVideoEncoderConfiguration', encoding], () => this.local.setEncoding(encoding));
  }

  /**
   * 1 sends and receives, 2 only receives. The role can be set before a join and holds for later
   * joins, until a release takes it back to receiving.
   */
  setClientRole(role: EngineRole): number {
    if (role !== 1 && role !== 2) return Result.invalidArgument;
    return this.run(['setClientRole', role], () => this.main.setSender(role === 1));
  }

  /** For every join from now on, the video source's too. */
  enableEncryption(enabled: boolean, config: { encryptionMode: number; encryptionKey: string }): number {
    const { encryptionMode, encryptionKey: key } = config;
    // An unknown mode number becomes an empty string, which the next line turns down if encryption
    // is to be enabled.
    const mode = ENCRYPTION_MODES[encryptionMode] ?? '';
    // Turning encryption off skips the check, so mode and key may then be anything.
    if (enabled && !(mode && key && KEY.test(key))) return Result.invalidArgument;
    // The log line gets the mode but not the key.
    return this.run(['enableEncryption', enabled, mode], (account) => {
      account.encryption = enabled ? { mode, key } : undefined;
    });
  }

  // Channels

  joinChannel(token: string, channel: string, _info: unknown, uid: number): number {
    // The token is left out of the log line. An invalid name or uid gives -2, a channel already
    // joined -5.
    const result = this.run(['joinChannel', channel, uid], (account) =>
      this.main.join(account, { channel, token, uid }),
    );
    // The main channel counts as joined as soon as the join is accepted, so the meter starts
    // without waiting for the connection.
    this.runMeter();
    return result;
  }

  leaveChannel(): number {
    return this.run(['leaveChannel'], () => {
      // Comes before `runMeter`, which asks whether the channel is still joined.
      this.main.leave();
      this.runMeter();
    });
  }

  createChannel(name: string): SubChannel {
    const { log, volume, subChannels: joined } = this;
    // The account is passed as a function, so a channel object made before `initialize`, or kept
    // across it, finds the one that holds when it asks.
    return new SubChannel(name, { log, volume, joined, account: () => this.#account });
  }

  // What is sent and heard

  enableLocalVideo(enabled: boolean): number {
    return this.run(['enableLocalVideo', enabled], () => this.local.camera.enable(enabled));
  }

  enableLocalAudio(enabled: boolean): number {
    return this.run(['enableLocalAudio', enabled], () => this.local.microphone.enable(enabled));
  }

  /**
   * Takes the picture out of what is sent and leaves the camera open, so the preview keeps its
   * track.
   */
  muteLocalVideoStream(mute: boolean): number {
    return this.run(['muteLocalVideoStream', mute], () => this.muteLocal('video', mute));
  }

  muteLocalAudioStream(mute: boolean): number {
    return this.run(['muteLocalAudioStream', mute], () => this.muteLocal('audio', mute));
  }

  /**
   * Concerns the main channel only. A uid that isn't there yet is remembered and applies when that
   * user comes.
   */
  muteRemoteVideoStream(uid: number, mute: boolean): number {
    return this.run(['muteRemoteVideoStream', uid, mute], () => this.main.reception.mute(uid, 'video', mute));
  }

  muteRemoteAudioStream(uid: number, mute: boolean): number {
    return this.run(['muteRemoteAudioStream', uid, mute], () => this.main.reception.mute(uid, 'audio', mute));
  }

  setAudioPlaybackVolume(volume: number): number {
    // The bounds are 0 and 255 here, but 0 and 400 for the signal. Neither call needs the engine
    // initialised.
    return isUpTo(FULL_LEVEL, volume) ? this.setPlayback('device', volume) : Result.invalidArgument;
  }

  getAudioPlaybackVolume(): number {
    return this.playback.device;
  }

  adjustPlaybackSignalVolume(volume: number): number {
    return isUpTo(MAX_SIGNAL, volume) ? this.setPlayback('signal', volume) : Result.invalidArgument;
  }

  adjustRecordingSignalVolume(volume: number): number {
    if (!isUpTo(MAX_SIGNAL, volume)) return Result.invalidArgument;
    // Handed on without a cap: 400 reaches the microphone's track as 400.
    return this.run(['adjustRecordingSignalVolume', volume], () => this.local.setRecordingVolume(volume));
  }

  // Devices

  get devicesListed(): Promise<void> {
    // Before this resolves, the device lists below are empty.
    return this.local.devices.listed;
  }

  getVideoDevices(): NativeDevice[] {
    return this.local.devices.of('videoinput');
  }

  getAudioRecordingDevices(): NativeDevice[] {
    return this.local.devices.of('audioinput');
  }

  /** Sound goes where the system sends it, which is the first of the list. */
  getPlaybackDeviceInfo(): NativeDevice[] {
    // Gives an empty list, not an error, while no output device is known.
    return this.local.devices.of('audiooutput').slice(0, 1);
  }

  getCurrentVideoDevice(): string {
    return this.local.camera.deviceId;
  }

  getCurrentAudioRecordingDevice(): string {
    return this.local.microphone.deviceId;
  }

  setVideoDevice(id: string): number {
    return this.run(['setVideoDevice', id], () => this.local.camera.choose(id));
  }

  setAudioRecordingDevice(id: string): number {
    return this.run(['setAudioRecordingDevice', id], () => this.local.microphone.choose(id));
  }

  /** Reports the level of the enabled microphone outside a channel too. */
  startAudioRecordingDeviceTest(interval: number): number {
    // Takes precedence over the channel's interval for as long as it isn't 0.
    this.intervals.test = interval;
    return this.run(['startAudioRecordingDeviceTest', interval], () => this.runMeter());
  }

  stopAudioRecordingDeviceTest(): number {
    this.intervals.test = 0;
    // Returns to the channel's interval, or to 0 outside a channel.
    this.runMeter();
    return Result.ok;
  }

  // Views

  setupLocalVideo(element: HTMLElement): number {
    return this.run(['setupLocalVideo'], () => this.local.preview.change({ element }));
  }

  setupLocalVideoSource(element: HTMLElement): number {
    return this.run(['setupLocalVideoSource'], () => this.source.preview.change({ element }));
  }

  /**
   * Can come before the user has sent anything: the reception keeps the view and puts the picture
   * in when it arrives.
   */
  setupRemoteVideo(uid: number, element: HTMLElement, channel?: string | number): number {
    return this.run(['setupRemoteVideo', uid], () =>
      this.receptionOf(channel).viewOf(uid).change({ element }),
    );
  }

  /**
   * View 0 is the local user and stands for the preview; other numbers are remote uids.
   */
  setupViewContentMode(view: number | 'videosource', mode: 0 | 1, channel?: string | number): number {
    if (view === 'videosource') this.source.preview.setContentMode(mode);
    else (view ? this.receptionOf(channel).viewOf(view) : this.local.preview).setContentMode(mode);
    return Result.ok;
  }

  startPreview(): number {
    return this.run(['startPreview'], () => this.local.preview.change({ isOn: true }));
  }

  stopPreview(): number {
    return this.run(['stopPreview'], () => this.local.preview.change({ isOn: false }));
  }

  /** Without a channel: wherever the user is shown. */
  destroyRender(uid: number, channel: string | null): number {
    // An empty name counts as no channel. A name that isn't among the sub-channels means the main
    // one.
    for (const reception of channel ? [this.receptionOf(channel)] : this.receptions) reception.hide(uid);
    return Result.ok;
  }

  // The video source

  /** Whole screens too. The shell has to be asked for them, so this is the one call that answers later. */
  async getScreenWindowsInfo(): Promise<NativeWindow[]> {
    // `ownerName` carries the kind of source, by which `getScreenDisplaysInfo` picks out the
    // screens. `windowId` is what a capture is later started with.
    return (await this.host.listSources()).map(({ id, name, kind, image }) => ({
      ownerName: kind,
      name,
      windowId: id,
      image: image ? bytesFromBase64(image) : undefined,
    }));
  }

  async getScreenDisplaysInfo(): Promise<NativeWindow[]> {
    return (await this.getScreenWindowsInfo()).filter(({ ownerName }) => ownerName === 'screen');
  }

  videoSourceInitialize(appId: string, areaCode: number): number {
    if (!appId) return Result.invalidArgument;
    // Has to follow `initialize`, which clears it. `void` keeps the assigned object from being
    // taken for a result code.
    return this.run(['videoSourceInitialize'], () => void (this.#sourceAccount = { appId, areaCode }));
  }

  videoSourceSetChannelProfile(profile: number): number {
    return this.setChannelProfile(profile);
  }

  videoSourceEnableWebSdkInteroperability(enabled: boolean): number {
    return only(enabled);
  }

  videoSourceSetVideoProfile(profile: number): number {
    this.source.profile = profile;
    return Result.ok;
  }

  videoSourceSetLogFile(path: string): number {
    return this.sourceLog.open(path);
  }

  videoSourceJoin(token: string, channel: string, _info: unknown, uid: number): number {
    if (!this.#account || !this.#sourceAccount) return Result.notInitialized;
    // The order of the spreads matters: app and area are the source's own, while parameters and
    // encryption come from the engine's account.
    return this.source.join({ ...this.#account, ...this.#sourceAccount }, { channel, token, uid });
  }

  /** Whole windows only: a part that is asked for must not turn into all of it. */
  videoSourceStartScreenCaptureByWindow(id: number | string, rect: CaptureRect, param: CaptureParameters) {
    if (!this.#sourceAccount) return Result.notInitialized;
    // A rect of 0 by 0 stands for the whole window; a width or height other than 0 is refused.
    if (rect.width || rect.height) return Result.refused;
    this.source.capture(String(id), param);
    return Result.ok;
  }

  startScreenCapturePreview(): number {
    this.source.preview.change({ isOn: true });
    return Result.ok;
  }

  videoSourceLeave(): number {
    // Told only once the leave is complete. `videoSourceRelease` leaves in the same way but tells
    // nothing.
    void this.source.leave().then(() => this.tell('videoSourceLeaveChannel'));
    return Result.ok;
  }

  videoSourceRelease(): number {
    void this.source.leave();
    this.#sourceAccount = undefined;
    return Result.ok;
  }

  /** A call that needs the engine initialised. `line` is what the log gets of it. */
  private run(line: [name: string, ...values: unknown[]], step: (account: Account) => number | void): number {
    // Without an account the step isn't run at all. `??` lets a step's own code through, 0
    // included, and takes no answer for success.
    const result = this.#account ? (step(this.#account) ?? Result.ok) : Result.notInitialized;
    // Written after the step so that a failure can be added: a second join is logged with a result
    // of -5, a successful call without one.
    this.log.write(...line, ...(result < 0 ? [{ result }] : []));
    return result;
  }

  /**
   * Called by LocalMedia when a track came or went. The promise resolves when the main channel has
   * settled, or at once if there is none.
   */
  private takeLocalChange(): Promise<void> {
    // The regular report is up to two seconds away, and outside a channel there is none.
    const encoderOutputFrameRate = frameRateOf(this.local.camera.track);
    // No frame rate, or one of 0, is not reported.
    if (encoderOutputFrameRate) this.tell('localVideoStats', { encoderOutputFrameRate });
    return this.main.settle();
  }

  private muteLocal(kind: 'video' | 'audio', mute: boolean): void {
    // Set before `settle`, which reads it through `local.tracks`.
    this.local.muted[kind] = mute;
    void this.main.settle();
  }

  /**
   * With a test interval of 200 and a channel interval of 1000 the meter gets 200, joined or not.
   * Without the test it gets 1000 in the channel and 0 outside.
   */
  private runMeter(): void {
    this.meter.run(this.intervals.test || (this.main.isJoined ? this.intervals.channel : 0));
  }

  private get receptions(): Reception[] {
    return [this.main, ...this.subChannels.values()].map(({ reception }) => reception);
  }

  private receptionOf(channel?: string | number): Reception {
    // The map's keys are strings, so 42 is looked up as '42'. What isn't found falls back to the
    // main channel.
    return (this.subChannels.get(String(channel)) ?? this.main).reception;
  }

  /** From 0 to 100: what is received is never amplified. */
  private readonly volume = (): number =>
    Math.min(Math.round((this.playback.device / FULL_LEVEL) * this.playback.signal), UNCHANGED_SIGNAL);

  /**
   * Reaches the users who can be heard now. Tracks that come later ask for the volume when they
   * start to play.
   */
  private setPlayback(part: 'device' | 'signal', volume: number): number {
    this.playback[part] = volume;
    for (const reception of this.receptions) reception.applyVolume();
    return Result.ok;
  }
}
