import { reaction, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { LocalVideoStreamState } from '../../services/enums';
import { EduLogger, GenericErrorWrapper } from '../../session-core';
import type { MediaServiceEvents } from '../../session-core/media/media-service';
import type { TrackEnded } from '../../session-core/media/reports';
import { syncDevicesInTurn } from '../room/local-streams';
import { debounced } from './debounced';
import { reportDevices } from './device-report';
import { followEngineFailures } from './engine-failures';
import type { MediaStore } from './index';

/** Ms. One plug brings several devices, and the browser tells of each. */
const QUIET_AFTER_PLUG = 2000;

const FULL_NATIVE_LEVEL = 255;

/** Of the line: a page names them, the native engine numbers them. */
const CONNECTED: unknown[] = ['CONNECTED', 3];
const RECONNECTING: unknown[] = ['RECONNECTING', 4];

const TOLD_STATES: number[] = [
  LocalVideoStreamState.LOCAL_VIDEO_STREAM_STATE_FAILED,
  LocalVideoStreamState.LOCAL_VIDEO_STREAM_STATE_ENCODING,
];

/** Listens to the media service for as long as the store lives. */
export function followMedia(store: MediaStore): void {
  followFigures(store);
  followPictures(store);
  followDevices(store);
  reportDevices(store);
  if (store.mediaService.isDesktopShell) followEngineFailures(store);
}

function followFigures(store: MediaStore): void {
  const { mediaService, appStore } = store;
  mediaService.on('rtcStats', ({ cpuTotalUsage = 0 }) => appStore.updateCpuRate(cpuTotalUsage));
  mediaService.on('network-quality', (report) => store.takeNetworkQuality(report));
  mediaService.on('local-audio-volume', ({ totalVolume: level }) => {
    const native = Math.round((level / FULL_NATIVE_LEVEL) * 100_000) / 1000;
    runInAction(() => (store.totalVolume = appStore.uiStore.isDesktopShell ? native : level * 100));
  });
  mediaService.on('volume-indication', ({ speakers }) =>
    runInAction(() => {
      // A page lists everybody who is heard; the desktop engine tells of the own voice apart.
      if (mediaService.isWeb) store.speakers.clear();
      for (const { uid, volume } of speakers) store.updateSpeaker(Number(uid), volume);
    }),
  );
}

function followPictures(store: MediaStore): void {
  const { mediaService } = store;
  for (const event of ['user-published', 'user-unpublished'] as const)
    mediaService.on(event, () => {
      const { remoteUsersRenderer } = mediaService;
      runInAction(() => (store.remoteUsersRenderer = [...remoteUsersRenderer]));
      const uids = remoteUsersRenderer.map(({ uid }) => uid).join(',');
      EduLogger.info(`[orvana-viruz] [media#renderers] ${event} ${uids}`);
    });
  // The figures come again and again, and the console is the host page's: only the first freeze is worth a line.
  mediaService.on('localVideoStats', (figures) => {
    const { freezeCount = 0, renderFrameRate } = figures;
    if (freezeCount && !store.localVideoFigures.freezeCount)
      BizLogger.info('localVideoStats', ' encode fps ', renderFrameRate, ', freeze: ', freezeCount);
    store.takeLocalVideo(figures);
  });
  mediaService.on('remoteVideoStats', ({ user: { uid }, stats }) => {
    const { renderFrameRate, freezeCount = 0 } = stats;
    if (freezeCount && !store.remoteVideoStats.get(String(uid))?.freezeCount)
      BizLogger.info(`remoteVideoStats ${uid}, decode fps ${renderFrameRate}, freezeCount: ${freezeCount}`);
    store.updateRemoteVideoStats(String(uid), stats);
  });
  mediaService.on('localVideoStateChanged', ({ state }) => {
    if (TOLD_STATES.includes(state)) runInAction(() => (store.localVideoState = state));
  });
}

function followDevices(store: MediaStore): void {
  const { mediaService, appStore } = store;
  const { uiStore, pretestStore } = appStore;
  const refresh = (part: { video?: boolean; audio?: boolean }) => () =>
    void pretestStore.loadDevices(part).then(() => restoreDevices(store));
  // After the class some browsers would ask for permission again, only to name the new device.
  const whenQuiet = (task: () => void) =>
    debounced(QUIET_AFTER_PLUG, () => (store.isOver ? undefined : task()));
  const microphones = whenQuiet(() => {
    BizLogger.info('audio device changed');
    if (appStore.isNotInvisible) uiStore.fireToast('toast.audio_equipment_has_changed');
    refresh({ audio: true })();
  });
  const cameras = whenQuiet(() => {
    BizLogger.info('video device changed');
    uiStore.fireToast('toast.video_equipment_has_changed');
    refresh({ video: true })();
  });
  awaitMissing(
    store,
    whenQuiet(() => void restoreDevices(store)),
  );
  mediaService.on('audio-device-changed', microphones);
  mediaService.on('video-device-changed', cameras);
  mediaService.on('track-ended', (track) => dropTrack(store, track));
  mediaService.on('connection-state-change', (change) => followConnection(store, change));
  mediaService.on('audio-autoplay-failed', () => {
    if (store.autoplay) return;
    runInAction(() => (store.autoplay = true));
    uiStore.showAutoplayNotification();
  });
}

/** The client tells of devices that it has known by name. The first camera of all is none of them. */
function awaitMissing(store: MediaStore, tryAgain: () => void): void {
  const { sceneStore } = store.appStore;
  const devices = (globalThis.navigator as Partial<Navigator> | undefined)?.mediaDevices;
  reaction(
    () => sceneStore.joiningRTC && (!store.device || sceneStore.isMicrophoneMissing),
    (isMissing) => {
      if (isMissing) devices?.addEventListener('devicechange', tryAgain);
      else devices?.removeEventListener('devicechange', tryAgain);
    },
  );
}

function dropTrack(store: MediaStore, track: TrackEnded): void {
  const { pretestStore, sceneStore } = store.appStore;
  const { tag, screen } = track;
  if (tag === 'cameraTestRenderer') pretestStore.loseTest('camera');
  if (tag === 'cameraRenderer' && sceneStore.cameraRenderer) {
    sceneStore.cameraRenderer.stop();
    runInAction(() => (store.localVideoState = LocalVideoStreamState.LOCAL_VIDEO_STREAM_STATE_FAILED));
    void sceneStore.loseDevice('camera');
  }
  if (tag === 'microphoneTestTrack') pretestStore.loseTest('microphone');
  if (tag === 'microphoneTrack') void sceneStore.loseDevice('microphone');
  if (screen) void sceneStore.stopWebSharing();
  BizLogger.info('track-ended', track);
}

function followConnection(store: MediaStore, change: MediaServiceEvents['connection-state-change'][0]): void {
  BizLogger.info('connection-state-change', JSON.stringify(change));
  const { curState } = change.curState;
  const wasAway = store.isReconnecting;
  runInAction(() => (store.isReconnecting = RECONNECTING.includes(curState)));
  if (wasAway && CONNECTED.includes(curState)) void restoreDevices(store);
}

/**
 * The room says what the user wants on. A device that was unplugged, or failed on a broken line, is
 * opened again once there is one, and one that the room has switched off meanwhile is closed.
 */
async function restoreDevices({ appStore }: MediaStore): Promise<void> {
  try {
    await syncDevicesInTurn(appStore.roomStore).finally(() => appStore.pretestStore.returnToChosen());
  } catch (error) {
    BizLogger.warn(GenericErrorWrapper(error).message);
  }
}
