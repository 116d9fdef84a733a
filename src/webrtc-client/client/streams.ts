import type { JoinInfo } from '../foundation';
import type { LocalTrack } from '../media';
import type { LocalTrackPublisher } from '../transport';
import { watchMedia } from './media-recovery';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { checkJoined } from './session';

const SLOTS = { high: '_highStream', low: '_lowStream' } as const;

export const checkMayPublish = (client: OrvanaRTCClient): JoinInfo =>
  checkJoined(client, "Can't publish stream, haven't joined yet!", 'can not publish stream');

/** Puts a new stream in its place. Nothing remains of one that can't be published. */
export async function openStream(
  client: OrvanaRTCClient,
  streamType: keyof typeof SLOTS,
  stream: LocalTrackPublisher,
  tracks: LocalTrack[],
): Promise<void> {
  const slot = SLOTS[streamType];
  client[slot] = stream;
  try {
    await stream.addTracks(tracks);
    await client._gateway.publish(stream, streamType);
  } catch (error) {
    if (client[slot] === stream) client[slot] = undefined;
    await stream.closeP2PConnection();
    throw error;
  }
  watchMedia(client, stream);
}

/** They are forgotten first: a publish that comes while they say good-bye makes new ones. */
export async function closeStreams(client: OrvanaRTCClient): Promise<void> {
  const streams = [client._lowStream, client._highStream];
  client._lowStream = undefined;
  client._highStream = undefined;
  await Promise.all(streams.map(async (stream) => stream?.closeP2PConnection()));
}
