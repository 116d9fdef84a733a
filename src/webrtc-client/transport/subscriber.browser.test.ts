/*
 * Runs RemoteTrackSubscriber over real peer connections within one page, with a Sender answering
 * its offers in place of the gateway. Each test builds its pair through makeSubscriber, starts the
 * connection, then emits events or changes options and looks at the user's tracks, the sender's
 * counters or decoded frames. The list of subscribers is shared, and the hook after each test
 * closes what is in it and takes back stubbed globals.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ConnectionEvent } from '../foundation';
import { closeAll, openCamera, openMicrophone } from '../media/testing/tracks';
import { RemoteTrackSubscriber, StatsCollector } from '.';
import { joinInfo, makeUser, Sender, watchLeftovers } from './testing/far-end';

const subscribers: RemoteTrackSubscriber[] = [];

/**
 * The two flags set only what the subscriber wants at first; the sender gives both kinds
 * regardless.
 */
async function makeSubscriber(audio: boolean, video: boolean) {
  const tracks = [await openMicrophone(), await openCamera()];
  const sender = new Sender(tracks.map((track) => track.getMediaStreamTrack(true)));
  const [user, collector] = [makeUser(), new StatsCollector('c')];
  const subscriber = new RemoteTrackSubscriber(user, collector, joinInfo, { audio, video });
  subscribers.push(subscriber);
  // Has to happen before the connection starts, because the sender learns of offers only through
  // the subscriber's events.
  sender.attach(subscriber);
  return { user, sender, subscriber, collector };
}

afterEach(async () => {
  // splice(0) empties the list while handing it out, so the next test starts with none. Closing
  // must bear repetition, as the last test has already closed its subscribers itself.
  for (const subscriber of subscribers.splice(0)) await subscriber.closeP2PConnection(true);
  closeAll();
  vi.unstubAllGlobals();
});

/** Passes when a track shows frames that it hasn't shown yet. */
async function expectPicture(track: MediaStreamTrack | undefined): Promise<void> {
  const video = Object.assign(document.createElement('video'), { muted: true });
  // A missing track gives an empty stream, which shows no frames, so the check can't pass by
  // accident.
  video.srcObject = new MediaStream(track ? [track] : []);
  await video.play();
  const shown = () => video.getVideoPlaybackQuality().totalVideoFrames;
  // Counted once playback runs: with 4 frames shown by then, the poll waits for at least 7, which
  // a frozen picture never reaches.
  const before = shown();
  await expect.poll(shown).toBeGreaterThan(before + 2);
}

test('a kind that is wanted later was there all the time', async () => {
  const { user, sender, subscriber } = await makeSubscriber(false, true);
  await subscriber.startP2PConnection();
  expect(user._audioTrack).toBeUndefined();
  await expectPicture(user._videoTrack?.getMediaStreamTrack(true));

  await subscriber.setSubscribeOptions({ audio: true, video: true });
  const first = user._audioTrack;
  expect(first?.getMediaStreamTrack(true).readyState).toBe('live');
  // A live track alone doesn't prove that sound arrives, so the test waits for the first decoded
  // frame.
  await new Promise<void>((resolve) => first?.once('first-frame-decoded', resolve));
  await subscriber.setSubscribeOptions({ audio: false, video: true });
  expect(user._audioTrack).toBeUndefined();
  await subscriber.setSubscribeOptions({ audio: true, video: true });
  // Dropping and wanting audio again gives a new track object around the same browser track. The
  // single offer shows that none of the switches negotiated.
  expect(user._audioTrack?.getMediaStreamTrack(true)).toBe(first?.getMediaStreamTrack(true));
  expect(user._audioTrack).not.toBe(first);
  expect(sender.offers).toBe(1);
});

test('after a reconnection the same track objects show new media', async () => {
  const { user, sender, subscriber } = await makeSubscriber(true, true);
  await subscriber.startP2PConnection();
  const { _audioTrack: audio, _videoTrack: video } = user;
  // Kept before the loss, because the same track object holds another browser track afterwards.
  const old = video?.getMediaStreamTrack(true);
  subscriber.emit(ConnectionEvent.GATEWAY_P2P_LOST, subscriber.pc.ID);
  await subscriber.createWaitConnectionConnectedPromise();
  expect([user._audioTrack, user._videoTrack]).toEqual([audio, video]);
  expect(video?.getMediaStreamTrack(true)).not.toBe(old);
  await expectPicture(video?.getMediaStreamTrack(true));
  // One offer for the start and one for the reconnection, with a single unsubscribe between them.
  expect([sender.offers, sender.unsubscribed]).toEqual([2, 1]);
});

test('a machine without an address receives once it has one', async () => {
  const Connection = RTCPeerConnection;
  // Relay-only gathering finds no candidates here, since joinInfo lists no relay servers.
  class Stranded extends Connection {
    constructor(settings?: RTCConfiguration) {
      super({ ...settings, iceTransportPolicy: 'relay' });
    }
  }
  vi.stubGlobal('RTCPeerConnection', Stranded);
  const { user, subscriber } = await makeSubscriber(true, true);
  // Taken back before the start, so that the sender's answering peer and the replacement
  // connection gather candidates as usual.
  vi.unstubAllGlobals();
  // Not awaited yet: this same promise is expected to be fulfilled by the replacement connection,
  // after the loss is announced below.
  const starting = subscriber.startP2PConnection();
  // A count of zero means something only once gathering has ended.
  await expect.poll(() => subscriber.pc.allCandidateReceived).toBe(true);
  expect(subscriber.pc.localCandidateCount).toBe(0);
  subscriber.emit(ConnectionEvent.GATEWAY_P2P_LOST, subscriber.pc.ID);
  await starting;
  await expectPicture(user._videoTrack?.getMediaStreamTrack(true));
});

test('a reconnection that fails is told, and the next attempt may succeed', async () => {
  const { user, sender, subscriber } = await makeSubscriber(true, true);
  await subscriber.startP2PConnection();
  // The sender keeps its refusal for every offer until it is cleared, so automatic attempts can't
  // succeed in the meantime.
  sender.refusal = new Error('no');
  // Listens before the loss is emitted, so the event can't slip by.
  const lost = new Promise<void>((resolve) => subscriber.on(ConnectionEvent.P2P_LOST, resolve));
  subscriber.emit(ConnectionEvent.GATEWAY_P2P_LOST, subscriber.pc.ID);
  await lost;
  expect(subscriber.connectionState).toBe('disconnected');
  sender.refusal = undefined;
  await subscriber.reconnectPC();
  await expectPicture(user._videoTrack?.getMediaStreamTrack(true));
});

test('the statistics tell what arrives', async () => {
  const { subscriber, collector } = await makeSubscriber(true, true);
  const uploads: unknown[] = [];
  subscriber.on(ConnectionEvent.NEED_UPLOAD, (kind, { mediaType }) => uploads.push([kind, mediaType]));
  await subscriber.startP2PConnection();
  const { connectionId } = subscriber;
  await expect
    .poll(() => collector.getRemoteVideoTrackStats(connectionId))
    .toMatchObject({ codecType: 'VP8', receiveResolutionWidth: 640, receiveResolutionHeight: 480 });
  await expect
    .poll(() => collector.getRemoteVideoTrackStats(connectionId).decodeFrameRate)
    .toBeGreaterThan(5);
  expect(collector.getRemoteAudioTrackStats(connectionId)).toMatchObject({ codecType: 'opus' });
  expect(collector.getRTCStats().RecvBitrate).toBeGreaterThan(0);
  // Only the first two uploads are compared, which fixes audio before video and ignores how many
  // follow.
  expect(uploads.slice(0, 2)).toEqual([
    ['subscribe_related_stats', 'audio'],
    ['subscribe_related_stats', 'video'],
  ]);
});

test('a closed subscription leaves nothing behind, also one that never came to be', async () => {
  const { subscriber, sender, user } = await makeSubscriber(true, true);
  const failed = await makeSubscriber(true, true);
  // Starts after both subscribers are made, so it counts only connections and repeating timers
  // opened from here on.
  const leftovers = watchLeftovers();
  await subscriber.startP2PConnection();
  await subscriber.closeP2PConnection();
  // The sender's peer was opened under the watch too and would count as left over if it stayed
  // open.
  sender.peer.close();
  expect([user._audioTrack, user._videoTrack, sender.unsubscribed]).toEqual([undefined, undefined, 1]);

  failed.sender.refusal = new Error('no');
  await expect(failed.subscriber.startP2PConnection()).rejects.toThrow('no');
  await failed.subscriber.closeP2PConnection();
  failed.sender.peer.close();
  expect(leftovers()).toEqual({ peers: 0, timers: 0 });
});
