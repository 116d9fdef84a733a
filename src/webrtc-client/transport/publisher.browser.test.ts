/*
 * Runs a `LocalTrackPublisher` in a real browser against a `Receiver` that answers in the
 * gateway's place. Most tests connect the two through `publish`, then change tracks, limits or the
 * path and ask `expectFlow` whether media still arrives. The offers that the receiver has kept
 * show whether a change cost a negotiation. Publishers are gathered in one list, which the hook
 * after each test closes and empties before it puts the global switches back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { CapabilityFlags, ConnectionEvent, SdkParameters } from '../foundation';
import { type LocalTrack, LocalVideoTrack } from '../media';
import { closeAll, openCamera, openMicrophone, openTone } from '../media/testing/tracks';
import { LocalTrackPublisher, StatsCollector } from '.';
import type { P2PConnectionState } from './p2p-connection';
import { joinInfo, received, Receiver, watchLeftovers } from './testing/far-end';

const publishers: LocalTrackPublisher[] = [];

const makePublisher = (isLowStream = false) => {
  const publisher = new LocalTrackPublisher(new StatsCollector('c'), joinInfo, 'vp8', isLowStream);
  publishers.push(publisher);
  return publisher;
};

/**
 * The order matters: the tracks come first so that the first offer carries them, and the receiver
 * is attached before the start because the start asks it for the answer.
 */
async function publish(...tracks: LocalTrack[]) {
  const [publisher, receiver] = [makePublisher(), new Receiver()];
  await publisher.addTracks(tracks);
  receiver.attach(publisher);
  await publisher.startP2PConnection();
  return { publisher, receiver };
}

/** Passes when more of the kind arrives. */
async function expectFlow(receiver: Receiver, kind: 'audio' | 'video'): Promise<void> {
  const before = await received(receiver.peer, kind);
  await expect.poll(() => received(receiver.peer, kind)).toBeGreaterThan(before);
}

afterEach(async () => {
  // The flag skips the message to the gateway, which may be away or refusing when a test ends.
  for (const publisher of publishers.splice(0)) await publisher.closeP2PConnection(true);
  SdkParameters.CUSTOM_PUB_ANSWER_MODIFIER = undefined;
  CapabilityFlags.supportDualStreamEncoding = false;
  closeAll();
  vi.unstubAllGlobals();
});

// Taking the camera off with `false` only disables it. Its place stays reserved, so another camera
// is refused with one code while it is off and with a different one once it is back.
test('a camera that is switched off and on again needs no new connection, and nobody takes its place', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera, microphone);
  const { ID } = publisher.pc;
  await expectFlow(receiver, 'video');

  await publisher.removeTracks([camera], false);
  expect(publisher.getAllTracks()).toEqual([microphone]);
  expect(receiver.offers.at(-1)).toMatch(/m=video[^]*a=inactive/);
  await expectFlow(receiver, 'audio');
  const other = await openCamera();
  await expect(publisher.addTracks([other])).rejects.toMatchObject({ code: 'EXIST_DISABLED_VIDEO_TRACK' });

  await publisher.addTracks([camera]);
  await expectFlow(receiver, 'video');
  await expect(publisher.addTracks([other])).rejects.toMatchObject({
    code: 'CAN_NOT_PUBLISH_MULTIPLE_VIDEO_TRACKS',
  });
  // Three offers: the start, the camera going inactive and its return. The two refused calls added
  // none, and the same id means the same peer connection.
  expect([publisher.pc.ID, receiver.offers.length]).toEqual([ID, 3]);
});

// The camera is closed while disabled and the microphone while still published, and nobody asks
// the publisher to remove them afterwards. `addTracks` has to notice by itself that both places
// are free.
test('devices that were closed without a word make room for new ones', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera, microphone);
  await publisher.removeTracks([camera], false);
  camera.close();
  microphone.close();
  await expect(publisher.addTracks([await openCamera(), await openMicrophone()])).resolves.toBeUndefined();
  await expectFlow(receiver, 'video');
  await expectFlow(receiver, 'audio');
});

test('a lost path is built anew with everything that is published', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera, microphone);
  const states: P2PConnectionState[] = [];
  publisher.on(ConnectionEvent.CONNECTION_STATE_CHANGE, (state) => states.push(state));
  publisher.emit(ConnectionEvent.GATEWAY_P2P_LOST, publisher.pc.ID);
  // Asked while there is no connection: it has to wait.
  await publisher.removeTracks([microphone], true);
  // Two entries and no more: the new start sets "connecting" a second time, but the setter keeps
  // quiet when the state is the same.
  expect(states).toEqual(['connecting', 'connected']);
  await expectFlow(receiver, 'video');
  await publisher.addTracks([microphone]);
  await expectFlow(receiver, 'audio');
});

test('a connection waits for the gateway, and what was asked meanwhile comes true', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera);
  // The request is lost with the gateway's socket.
  publisher.removeAllListeners(ConnectionEvent.NEED_RENEGOTIATE);
  // This listener never answers, so `adding` stays open until a new connection has taken over the
  // microphone.
  publisher.on(ConnectionEvent.NEED_RENEGOTIATE, () => {});
  const adding = publisher.addTracks([microphone]);
  await expect.poll(() => publisher.connectionState).toBe('connecting');
  publisher.readyToReconnectPC();
  receiver.isAway = true;
  await publisher.reconnectPC();
  // `reconnectPC` clears `readyToReconnect` first, so finding it true shows that the connection
  // was parked again instead of getting a new peer connection.
  expect(publisher).toMatchObject({ connectionState: 'connecting', readyToReconnect: true });
  receiver.isAway = false;
  await publisher.reconnectPC();
  await adding;
  await expectFlow(receiver, 'audio');
});

// The refusal isn't taken back here, so the test counts on the receiver to use it up. The second
// `addTracks` gets the same microphone and must go through.
test('a refused change is told, hurts nothing that flows, and is made good by the next call', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera);
  receiver.refusal = new Error('no');
  await expect(publisher.addTracks([microphone])).rejects.toThrow('no');
  expect(publisher.connectionState).toBe('connected');
  await expectFlow(receiver, 'video');
  await publisher.addTracks([microphone]);
  await expectFlow(receiver, 'audio');
});

test('after a failed reconnection tracks can still be taken off, and the rest comes back', async () => {
  const [camera, microphone] = [await openCamera(), await openMicrophone()];
  const { publisher, receiver } = await publish(camera, microphone);
  // Has to listen before the loss is announced. `P2P_LOST` comes when the reconnection itself
  // fails, here because its offer is refused.
  const lost = new Promise<void>((resolve) => publisher.on(ConnectionEvent.P2P_LOST, resolve));
  receiver.refusal = new Error('no');
  publisher.emit(ConnectionEvent.GATEWAY_P2P_LOST, publisher.pc.ID);
  await lost;
  expect(publisher.connectionState).toBe('disconnected');
  await publisher.removeTracks([microphone], true);
  await publisher.reconnectPC();
  await expectFlow(receiver, 'video');
  expect(receiver.offers.at(-1)).not.toContain('m=audio');
});

// One media line serves the tones together, so the third needs no offer, and taking two away
// leaves the rest audible. Removing the last one ends the connection and tells the gateway once.
test('several audio tracks travel as one, and only the first two are news to the gateway', async () => {
  const [first, second, third] = [openTone(), openTone(), openTone()];
  const { publisher, receiver } = await publish(first, second);
  await publisher.addTracks([third]);
  expect(publisher.getAllTracks()).toEqual([first, second, third]);
  expect(receiver.offers).toHaveLength(1);
  expect(receiver.offers[0]?.match(/^m=/gm)).toHaveLength(1);
  await publisher.removeTracks([first, second], true);
  await expectFlow(receiver, 'audio');
  await publisher.removeTracks([third], true);
  expect([publisher.connectionState, receiver.unpublished]).toEqual(['disconnected', 1]);
});

// The limit is written into the answer already in use, which takes no offer: of the two counted at
// the end, one is the start and the other the microphone.
test('a new bitrate limit changes the answer in use, also in the middle of a renegotiation', async () => {
  const [camera, microphone] = [
    await openCamera({ encoderConfig: { width: 640, height: 480, bitrateMax: 400 } }),
    await openMicrophone(),
  ];
  const { publisher, receiver } = await publish(camera);
  expect(publisher.pc.getAnswerSDP()?.sdp).toContain('\r\nb=AS:400\r\n');
  // Both calls begin in the same turn, so the limit arrives while the microphone is being
  // negotiated. It must survive the answer which that negotiation brings.
  await Promise.all([
    publisher.addTracks([microphone]),
    publisher.handleUpdateBitrateLimit({ max_bitrate: 300, min_bitrate: 100 }),
  ]);
  expect(publisher.pc.getAnswerSDP()?.sdp).toContain('\r\nb=AS:300\r\n');
  await publisher.handleUpdateBitrateLimit({ max_bitrate: 200, min_bitrate: 100 });
  expect(publisher.pc.getAnswerSDP()?.sdp).toContain('\r\nb=AS:200\r\n');
  // An answer that the browser refuses: the one before it holds again.
  SdkParameters.CUSTOM_PUB_ANSWER_MODIFIER = (sdp) => (sdp.includes('b=AS:150\r') ? 'no answer' : sdp);
  const refused = publisher.handleUpdateBitrateLimit({ max_bitrate: 150, min_bitrate: 100 });
  await expect(refused).rejects.toMatchObject({ code: 'SET_ANSWER_FAILED' });
  expect(publisher.pc.getAnswerSDP()?.sdp).toContain('\r\nb=AS:200\r\n');
  expect(receiver.offers).toHaveLength(2);
  await expectFlow(receiver, 'video');
  await expectFlow(receiver, 'audio');
});

// The publisher sends a smaller copy of its own, and the one bitrate of 30 sets both its bounds.
// Closing ends the copy but must leave the camera live, since that belongs to the caller.
test('the low stream shows the same picture smaller, and follows a switch of the camera', async () => {
  const camera = await openCamera();
  const [publisher, receiver] = [makePublisher(true), new Receiver()];
  publisher.lowStreamParameter = { bitrate: 30 };
  await publisher.addTracks([camera]);
  receiver.attach(publisher);
  await publisher.startP2PConnection();
  await expectFlow(receiver, 'video');
  const copy = publisher.videoTrack;
  expect(copy?._encoderConfig).toEqual({ bitrateMax: 30, bitrateMin: 30 });
  const { width, height } = copy?.getMediaStreamTrack(true).getSettings() ?? {};
  expect([width, height]).toEqual([160, 120]);
  await camera.setDevice(camera.getMediaStreamTrack(true).getSettings().deviceId ?? '');
  await expectFlow(receiver, 'video');
  await publisher.closeP2PConnection();
  expect(copy?.getMediaStreamTrack(true).readyState).toBe('ended');
  expect(camera.getMediaStreamTrack(true).readyState).toBe('live');
});

test('a wide picture stays wide in the low stream', async () => {
  // Reducing a width of 640 to 160 is a quarter, so the height has to be 360 / 4 = 90 and not the
  // 120 of a 4:3 picture.
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
  canvas.getContext('2d')?.fillRect(0, 0, 640, 360);
  const [picture] = canvas.captureStream().getVideoTracks() as [MediaStreamTrack];
  const publisher = makePublisher(true);
  await publisher.addTracks([new LocalVideoTrack(picture)]);
  const settings = () => publisher.videoTrack?.getMediaStreamTrack(true).getSettings();
  await expect.poll(settings).toMatchObject({ width: 160, height: 90 });
});

test('where the browser can reduce the picture itself, the low stream takes no canvas', async () => {
  CapabilityFlags.supportDualStreamEncoding = true;
  const [publisher, receiver] = [makePublisher(true), new Receiver()];
  await publisher.addTracks([await openCamera()]);
  receiver.attach(publisher);
  await publisher.startP2PConnection();
  await expectFlow(receiver, 'video');
  const [encoding] = publisher.pc.getSender('video').getParameters().encodings;
  expect(encoding).toMatchObject({ scaleResolutionDownBy: 4, maxBitrate: 50_000, maxFramerate: 15 });
});

// The watch begins after the microphone is open, so what that needs isn't counted. The far end's
// peer lives in the same page and is closed as well.
test('a closed connection leaves nothing behind, whatever it was doing', async () => {
  const microphone = await openMicrophone();
  const leftovers = watchLeftovers();
  const { publisher, receiver } = await publish(microphone);
  await publisher.closeP2PConnection();
  receiver.peer.close();
  expect(leftovers()).toEqual({ peers: 0, timers: 0 });

  const pending = makePublisher();
  await pending.addTracks([microphone]);
  pending.on(ConnectionEvent.NEED_ANSWER, () => {});
  // With nobody answering, the start hangs until the close sets "disconnected", which rejects it.
  // The expectation stands first in the array so that the rejection finds a handler.
  const start = pending.startP2PConnection();
  await Promise.all([
    expect(start).rejects.toMatchObject({ code: 'OPERATION_ABORTED' }),
    pending.closeP2PConnection(true),
  ]);
  // On a closed connection this has to do nothing; a new peer connection would show up in the
  // count below.
  await pending.reconnectPC();
  expect(leftovers()).toEqual({ peers: 0, timers: 0 });
  expect(microphone.getListeners('@need_replace_track')).toEqual([]);
});
