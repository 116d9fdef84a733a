/*
 * Passes a wrapper's events on to the service, which fires them for its own listeners. Some go
 * through as they are, while those about users and pictures are joined with a renderer. A
 * published user gets one in `service.remoteUsersRenderer`, and the end of the picture takes it
 * out again. The reports on frame rates look up the same list, or the camera's renderer, and send
 * its figures along.
 */
import { EduLogger } from '../logging/logger';
import type { MediaService } from './media-service';
import type { MediaWrapper, MediaWrapperEvents } from './media-wrapper';
import { RemoteUserRenderer } from './renderers';
import type { RemoteVideoStats } from './reports';

type Published = MediaWrapperEvents['user-published'][0];

/** Hands on what the wrapper tells, with a renderer for each picture. */
export function followWrapper(service: MediaService, wrapper: MediaWrapper): void {
  // `as const` keeps the literal names, which `on` and `fire` need to type each payload.
  const repeated = [
    'network-quality',
    'volume-indication',
    'local-audio-volume',
    'exception',
    'track-ended',
    'rtcStats',
    'localVideoStateChanged',
  ] as const;
  for (const event of repeated) wrapper.on(event, (...payload) => service.fire(event, ...payload));
  wrapper.on('connection-state-change', (curState) => {
    EduLogger.info('[media-service] connection-state-change ', curState);
    service.fire('connection-state-change', { curState });
  });
  wrapper.on('user-published', (event) => addUser(service, event));
  wrapper.on('user-unpublished', (event) => removeUser(service, event));
  followPictures(service, wrapper);
}

/**
 * Goes by the uid alone, while `removeUser` also compares the channel.
 */
const rendererOf = ({ remoteUsersRenderer }: MediaService, uid: number): RemoteUserRenderer | undefined =>
  remoteUsersRenderer.find((renderer) => renderer.uid === uid);

function addUser(service: MediaService, { user, channel = '' }: Published): void {
  const { uid, videoTrack } = user;
  EduLogger.debug('sdk wrapper user-published', uid);
  const known = rendererOf(service, uid);
  // Sound and picture may be published one after the other. An event without a video track must
  // not wipe the picture that is already there.
  if (known && videoTrack) known.videoTrack = videoTrack;
  const remoteUserRender =
    known ?? new RemoteUserRenderer({ context: service, uid, channel, videoTrack, sourceType: 'default' });
  if (!known) {
    const count = service.remoteUsersRenderer.push(remoteUserRender);
    EduLogger.debug(`sdk wrapper user-published add remote user renderer, renderers length: ${count}`);
  }
  // Fired for known users too, and after the push, so listeners already find the renderer in the
  // list.
  service.fire('user-published', { user, remoteUserRender });
}

/** Whoever shows the renderer stops it. */
function removeUser(service: MediaService, { user, mediaType, channel = '' }: Published): void {
  // The picture may go on without the sound, so the renderer stays.
  if (mediaType === 'audio') return;
  EduLogger.debug('sdkwrapper user-unpublished', user.uid);
  const isGone = (renderer: RemoteUserRenderer): boolean =>
    renderer.uid === user.uid && renderer.channel === channel;
  const remoteUserRender = service.remoteUsersRenderer.find(isGone);
  if (!remoteUserRender) return;
  // A new array, so a loop over the old one is not disturbed. Listeners still get the renderer
  // that was taken out.
  service.remoteUsersRenderer = service.remoteUsersRenderer.filter((each) => each !== remoteUserRender);
  service.fire('user-unpublished', { user, remoteUserRender });
}

type Figures = Pick<RemoteUserRenderer, 'renderFrameRate' | 'freezeCount'> & { renderState: number };

/** As they are once the latest rate is counted in. */
function figuresOf(renderer: (Figures & { setFPS(rate: number): void }) | undefined, rate = 0) {
  // A missing rate counts as 0, for instance while the camera sends nothing; `NaN` is passed on as
  // it is. Without a renderer all three figures are undefined.
  renderer?.setFPS(rate);
  return {
    renderState: renderer?.renderState,
    renderFrameRate: renderer?.renderFrameRate,
    freezeCount: renderer?.freezeCount,
  };
}

function followPictures(service: MediaService, wrapper: MediaWrapper): void {
  wrapper.on('localVideoStats', (report) => {
    const figures = figuresOf(service.cameraRenderer, report.stats?.encoderOutputFrameRate);
    // The report is spread last, so its own fields win over the figures.
    service.fire('localVideoStats', { ...figures, ...report });
  });
  wrapper.on('remoteVideoStats', ({ user, stats }: RemoteVideoStats) => {
    const figures = figuresOf(rendererOf(service, user.uid), stats.decoderOutputFrameRate);
    // Here the figures go inside `stats`, not beside it as for the own camera.
    service.fire('remoteVideoStats', { user, stats: { ...figures, ...stats } });
  });
}
