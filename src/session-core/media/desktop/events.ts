/**
 * The engine's events become the wrapper's. They come in two families: the shell's engine writes
 * them in lower case, an embedded-browser client capitalised, and not quite with the same content.
 */
import { EduLogger } from '../../logging/logger';
import type { NetworkQualityReport, VolumeReport } from '../reports';
import type { EngineListener } from './engine';
import type { OrvanaDesktopRTCWrapper as Wrapper } from './index';

type Listeners = Record<string, EngineListener>;
type Uid = number | string;
type Figures = Record<string, number | undefined>;

/** Why somebody's picture or sound has changed. */
const Reason = { muted: 5, unmuted: 6, offline: 7, fellBackToAudio: 8, recovered: 9 };

/** An embedded-browser client may send these as single values, in this order. */
const REMOTE_VIDEO_FIGURES = [
  'uid',
  'delay',
  'width',
  'height',
  'receivedBitrate',
  'decoderOutputFrameRate',
  'rendererOutputFrameRate',
  'packetLossRate',
  'rxStreamType',
  'frozenRate',
  'totalActiveTime',
  'publishDuration',
];

/**
 * Uids arrive as numbers or strings and leave as numbers: '12' becomes 12, a missing one NaN.
 */
const userOf = (uid: Uid | undefined) => ({ uid: Number(uid) });

/**
 * Both families are listened to at once, whichever engine is there. Their names differ in case or
 * wording, so no entry replaces another; a new listener needs a name not used here yet, since the
 * later spread would win.
 */
export const engineListeners = (wrapper: Wrapper): Listeners => ({
  ...bothFamilies(wrapper),
  ...moduleUsers(wrapper),
  ...moduleFigures(wrapper),
  ...embeddedUsers(wrapper),
  ...embeddedFigures(wrapper),
});

/**
 * Events with the same arguments in both families are written once, in lower case, and their
 * capitalised twins are derived below. What stands beside alike in the result is listened to in
 * lower case only.
 */
function bothFamilies(wrapper: Wrapper): Listeners {
  // The uid is read when the event comes, not when the listeners are made, as the wrapper's
  // localUid changes over its life.
  const localState = (type: 'video' | 'audio', state: number, msg: unknown) =>
    wrapper.fire('user-info-updated', { uid: Number(wrapper.localUid), state, type, msg });
  const fallback = (uid: Uid | undefined, isFallbackOrRecover: boolean) =>
    wrapper.fire('stream-fallback', { uid: Number(uid), isFallbackOrRecover });
  const alike: Listeners = {
    connectionStateChanged: (curState: number, reason: number) =>
      wrapper.fire('connection-state-change', { curState, reason }),
    // Fires two events: one of its own name for the picture alone, and the general
    // user-info-updated, which sound changes use too.
    localVideoStateChanged(state: number, msg: unknown) {
      wrapper.fire('localVideoStateChanged', { state, type: 'video', msg });
      localState('video', state, msg);
    },
    localAudioStateChanged: (state: number, msg: unknown) => localState('audio', state, msg),
    tokenPrivilegeWillExpire: () => wrapper.fire('token-privilege-will-expire'),
    localPublishFallbackToAudioOnly: (flag: boolean) => fallback(wrapper.localUid, flag),
    remoteSubscribeFallbackToAudioOnly: fallback,
  };
  // Only the first letter changes: localVideoStateChanged is also heard as LocalVideoStateChanged.
  // The listener is the same function, so the wrapper's event is the same for both.
  const capitalised = Object.entries(alike).map(
    ([name, listener]) => [name[0]!.toUpperCase() + name.slice(1), listener] as const,
  );
  return {
    ...alike,
    ...Object.fromEntries(capitalised),
    error: (error: unknown) => wrapper.fire('exception', error),
    tokenPrivilegeDidExpire: () => wrapper.fire('token-privilege-did-expire'),
    // The shared window was closed, or its capture refused: the others would look at a frozen picture.
    videoSourceCaptureEnded: () => wrapper.fire('track-ended', { screen: true }),
  };
}

function moduleUsers(wrapper: Wrapper): Listeners {
  // Reason 5 fires user-unpublished for either medium, reason 6 fires user-published for video
  // only. Any other reason is just logged; the state is not looked at.
  const mediaChanged = (mediaType: 'video' | 'audio') => (uid: Uid, _state: number, reason: number) => {
    EduLogger.info(`remote ${mediaType} state changed, reason: ${reason}, uid: ${uid}`);
    const event = { user: userOf(uid), mediaType };
    if (reason === Reason.muted) wrapper.fire('user-unpublished', event);
    if (reason === Reason.unmuted && mediaType === 'video') wrapper.fire('user-published', event);
  };
  return {
    joinedchannel: (_channel: string, uid: Uid) => EduLogger.info('joinedchannel', uid),
    // These two carry the wrapper's channel and no mediaType, unlike the events that mediaChanged
    // fires for a single medium.
    userjoined: (uid: Uid) => wrapper.fire('user-published', { user: userOf(uid), channel: wrapper.channel }),
    removestream: (uid: Uid) =>
      wrapper.fire('user-unpublished', { user: userOf(uid), channel: wrapper.channel }),
    remoteVideoStateChanged: mediaChanged('video'),
    remoteAudioStateChanged: mediaChanged('audio'),
  };
}

function embeddedUsers(wrapper: Wrapper): Listeners {
  // Adds the engine's event and its raw values as caller, so that a log of the wrapper's event
  // shows what set it off.
  const presence = (name: string, uid: Uid, elapsed: number) => ({
    user: userOf(uid),
    caller: { name, uid, elapsed },
  });
  return {
    JoinChannelSuccess: (_channel: string, uid: Uid) => console.log('JoinChannelSuccess', uid),
    UserJoined: (uid: Uid, elapsed: number) =>
      wrapper.fire('user-published', presence('UserJoined', uid, elapsed)),
    UserOffline: (uid: Uid, elapsed: number) =>
      wrapper.fire('user-unpublished', presence('UserOffline', uid, elapsed)),
    // More reasons count here than in moduleUsers: 5, 7 and 8 unpublish the picture, 6 and 9
    // publish it again. A fallback to audio thus takes the picture away until reason 9 or 6 comes.
    // Other reasons fire nothing.
    RemoteVideoStateChanged(uid: Uid, state: number, reason: number) {
      const caller = { name: 'RemoteVideoStateChanged', uid, state, reason };
      const event = { user: userOf(uid), mediaType: 'video' as const, caller };
      if ([Reason.muted, Reason.offline, Reason.fellBackToAudio].includes(reason))
        wrapper.fire('user-unpublished', event);
      if ([Reason.unmuted, Reason.recovered].includes(reason)) wrapper.fire('user-published', event);
    },
    RemoteAudioStateChanged: (...values: unknown[]) => console.log('RemoteAudioStateChanged', ...values),
  };
}

function moduleFigures(wrapper: Wrapper): Listeners {
  return {
    groupAudioVolumeIndication: volumesTo(wrapper),
    // The event has no round-trip time of its own; rtt is the delay that the latest rtcStats left
    // on the wrapper, 0 before the first.
    networkquality(_uid: Uid, downlink: number, uplink: number, isMediaBlocked?: boolean) {
      const report = quality(wrapper, downlink, uplink);
      wrapper.fire('network-quality', { ...report, rtt: wrapper.lastMileDelay, isMediaBlocked });
    },
    // Stores the figures before firing, so that a listener, and the next network-quality report,
    // finds the new ones on the wrapper.
    rtcStats(stats: Figures) {
      wrapper.cpuUsage = stats.cpuTotalUsage;
      wrapper.lastMileDelay = stats.lastmileDelay;
      wrapper.fire('rtcStats', stats);
    },
    // Nothing is fired: the loss waits on the wrapper until quality puts it into a report. A
    // missing rate counts as 0.
    localAudioStats({ txPacketLossRate = 0 }: Figures) {
      wrapper._localAudioStats = { audioLossRate: txPacketLossRate };
    },
    localVideoStats(stats: Figures) {
      wrapper._localVideoStats = { videoLossRate: stats.txPacketLossRate ?? 0 };
      // By its frame rate the own tile knows that the camera works.
      wrapper.fire('localVideoStats', { stats: { ...stats } });
    },
    remoteVideoStats: (stats: Figures) => takeRemoteVideo(wrapper, stats),
    // Each event replaces the user's whole record, so only the latest figures are kept. The key is
    // the uid as a string, the same form that takeRemoteVideo uses.
    remoteAudioStats({ uid, audioLossRate, networkTransportDelay }: Figures) {
      wrapper._remoteAudioStats[String(uid)] = { audioLossRate, audioReceiveDelay: networkTransportDelay };
    },
  };
}

function embeddedFigures(wrapper: Wrapper): Listeners {
  return {
    AudioVolumeIndication: volumesTo(wrapper),
    NetworkQuality: (_uid: Uid, downlink: number, uplink: number) =>
      wrapper.fire('network-quality', quality(wrapper, downlink, uplink)),
    // The load is taken from cpuAppUsage here, from cpuTotalUsage in moduleFigures. lastMileDelay
    // is not touched, and this family's network-quality event has no rtt.
    RtcStats(stats: Figures) {
      wrapper.cpuUsage = stats.cpuAppUsage;
      wrapper.fire('rtcStats', stats);
    },
    LocalVideoStats: (stats: Figures) => wrapper.fire('localVideoStats', { stats: { ...stats } }),
    // Accepts one record or a row of single values, told apart by the type of the first. A row is
    // named by position: 7, 40, 640 become uid 7, delay 40, width 640, and places without a value
    // are undefined. The order of REMOTE_VIDEO_FIGURES must therefore not change.
    RemoteVideoStats(...values: [Figures] | number[]) {
      const [first] = values;
      const named = () => Object.fromEntries(REMOTE_VIDEO_FIGURES.map((name, at) => [name, values[at]]));
      takeRemoteVideo(wrapper, typeof first === 'object' ? first : (named() as Figures));
    },
  };
}

/**
 * Count and total may come as strings and are made numbers. The total goes out twice: alone for
 * the local level, and together with the speakers.
 */
const volumesTo = (wrapper: Wrapper) => (speakers: VolumeReport['speakers'], count: Uid, total: Uid) => {
  const totalVolume = Number(total);
  wrapper.fire('local-audio-volume', { totalVolume });
  wrapper.fire('volume-indication', { speakers, speakerNumber: Number(count), totalVolume });
};

/**
 * Puts the figures last stored on the wrapper beside the two qualities. The remote records are the
 * wrapper's own objects, not copies, so a report that is kept shows later figures too.
 */
const quality = (wrapper: Wrapper, downlink: number, uplink: number): NetworkQualityReport => ({
  downlinkNetworkQuality: downlink,
  uplinkNetworkQuality: uplink,
  cpuUsage: wrapper.cpuUsage,
  localPacketLoss: { audioStats: wrapper._localAudioStats, videoStats: wrapper._localVideoStats },
  remotePacketLoss: { audioStats: wrapper._remoteAudioStats, videoStats: wrapper._remoteVideoStats },
});

/**
 * Stores loss and delay first, then fires the full figures; both families end here, so they leave
 * the same record.
 */
function takeRemoteVideo(wrapper: Wrapper, stats: Figures): void {
  const { uid, packetLossRate, delay } = stats;
  wrapper._remoteVideoStats[String(uid)] = { videoLossRate: packetLossRate, videoReceiveDelay: delay };
  wrapper.fire('remoteVideoStats', { user: userOf(uid), stats });
}
