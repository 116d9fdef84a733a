/*
 * Builds the bodies of the requests for joining, rejoining, publishing, renegotiating and
 * subscribing from the join info, the client's traits and the media connections. The functions
 * send nothing and keep no state, but some fields are read from the global SdkParameters at the
 * moment of the call. Optional parts are mostly spread in, so that a missing value leaves its
 * field out of the message. The message types are derived from the functions, so a changed field
 * changes the type with it.
 */
import type { ChooseServerReply } from '../../../wire/rtc';
import {
  constraintToNumber,
  SdkParameters,
  TrackHint,
  VERSION,
  type JoinInfo,
  type NumberConstraint,
  type VideoCodec,
} from '../../foundation';
import type { LocalVideoTrack } from '../../media';
import type { LocalTrackPublisher, OfferMessage, RemoteTrackSubscriber } from '../../transport';
import type { ClientMode, ClientRole } from './roles';

/**
 * Counted in characters of the final text. A longer scenario is left out, not shortened.
 */
const MAX_SCENARIO_LENGTH = 128;
/** Key of the text user id in `details`. */
const TEXT_UID = '6';

/** What stays the same through all messages of a client. */
export interface ClientTraits {
  mode: ClientMode;
  codec: VideoCodec;
}

type ApResponse = Omit<ChooseServerReply, 'addresses'> & Partial<ChooseServerReply> & { ticket?: string };

/** The gateway takes the ticket that was made for it, not the whole list. */
function apResponseFor(reply: ChooseServerReply | undefined, urlIndex: number): ApResponse | undefined {
  // The index is that of the socket's url: with tickets "one" and "two", index 1 yields "two".
  const address = reply?.addresses?.[urlIndex];
  // No reply stays undefined. A reply without an address at this index is copied whole, with its
  // list and without a ticket.
  if (!reply || !address) return reply && { ...reply };
  const { addresses: _addresses, ...rest } = reply;
  return { ...rest, ticket: address.ticket };
}

function appScenario(): { appScenario?: string } {
  const value = SdkParameters.REPORT_APP_SCENARIO;
  // JSON.stringify throws on cyclic values and BigInts. A scenario that can't be told must not
  // stop the join, so it is dropped.
  try {
    const text = typeof value === 'string' ? value : JSON.stringify(value);
    return text !== undefined && text.length <= MAX_SCENARIO_LENGTH ? { appScenario: text } : {};
  } catch {
    return {};
  }
}

function encryption({ aesmode, aespassword, aessalt }: JoinInfo) {
  // Mode and password are useful only together, so one without the other tells nothing about
  // encryption.
  if (!aesmode || !aespassword) return {};
  return {
    aes_mode: aesmode,
    aes_secret: aespassword,
    ...(SdkParameters.ENCRYPT_AES && { aes_encrypt: true }),
    ...(aessalt && { aes_salt: aessalt }),
  };
}

export interface JoinContext extends ClientTraits {
  key: string;
  role: ClientRole;
  hasChangedGateway: boolean;
  /** Which of the access point's addresses the socket is open to. */
  urlIndex: number;
}

/**
 * A text user id is told twice, in details and as string_uid. Without one, details is an empty
 * object and string_uid is absent.
 */
export const joinMessage = (joinInfo: JoinInfo, context: JoinContext) => ({
  session_id: joinInfo.sid,
  app_id: joinInfo.appId,
  channel_key: context.key,
  channel_name: joinInfo.cname,
  sdk_version: VERSION,
  browser: globalThis.navigator?.userAgent,
  process_id: SdkParameters.PROCESS_ID,
  mode: context.mode,
  codec: context.codec,
  role: context.role,
  has_changed_gateway: context.hasChangedGateway,
  ap_response: apResponseFor(joinInfo.apResponse, context.urlIndex),
  extends: SdkParameters.JOIN_EXTEND,
  details: joinInfo.stringUid ? { [TEXT_UID]: joinInfo.stringUid } : {},
  features: { rejoin: true },
  optionalInfo: joinInfo.optionalInfo,
  ...appScenario(),
  ...(joinInfo.stringUid && { string_uid: joinInfo.stringUid }),
  ...encryption(joinInfo),
});
export type JoinMessage = ReturnType<typeof joinMessage>;

/** The signal adds the token of the seat. */
export const rejoinMessage = ({ sid, cname, cid, uid, vid }: JoinInfo) => ({
  session_id: sid,
  channel_name: cname,
  cid,
  uid,
  vid: Number(vid),
});
export type RejoinMessage = ReturnType<typeof rejoinMessage>;

/**
 * A single number is both the highest and the lowest rate. Otherwise each end falls back to the
 * nearest thing given: { ideal: 15, max: 30 } gives 30 and 15, while { min: 10 } gives 10 for
 * both.
 */
function frameRates(rate: NumberConstraint | undefined) {
  if (rate === undefined) return {};
  if (typeof rate === 'number') return { maxFrameRate: rate, minFrameRate: rate };
  const { min, max, ideal, exact } = rate;
  return { maxFrameRate: max ?? ideal ?? exact ?? min, minFrameRate: min ?? ideal ?? exact ?? max };
}

/** What the gateway can expect of a video. */
function videoAttributes(track: LocalVideoTrack | undefined) {
  const config = track?._encoderConfig;
  if (!config) return {};
  // A resolution needs both sides. With a width of 640 and no height the field is left out, while
  // the bandwidths and frame rates are still told.
  const [width, height] = [constraintToNumber(config.width), constraintToNumber(config.height)];
  return {
    ...(width && height && { resolution: `${width}x${height}` }),
    maxVideoBW: config.bitrateMax,
    minVideoBW: config.bitrateMin,
    ...frameRates(config.frameRate),
  };
}

/**
 * The whole offer travels as JSON text in the sdp field, unlike in a renegotiation, where the sdp
 * is passed on as it is. Without a video track there is no screen field and the attributes are
 * empty; without an audio track dtx is false.
 */
export function publishMessage(
  connection: LocalTrackPublisher,
  streamType: 'high' | 'low',
  offer: OfferMessage,
  { mode, codec }: ClientTraits,
) {
  const { audioTrack, videoTrack } = connection;
  return {
    state: 'offer',
    stream_type: streamType,
    p2p_id: connection.pc.ID,
    sdp: JSON.stringify(offer),
    audio: Boolean(audioTrack),
    video: Boolean(videoTrack),
    ...(videoTrack && { screen: videoTrack._hints.includes(TrackHint.SCREEN_TRACK) }),
    attributes: videoAttributes(videoTrack),
    dtx: audioTrack?._config?.DTX ?? false,
    hq: false,
    lq: false,
    stereo: false,
    speech: false,
    mode,
    codec,
    extend: SdkParameters.PUB_EXTEND,
  };
}

/**
 * Carries the same p2p_id and stream type as the publish message of this connection, which ties
 * the new sdp to it.
 */
export const renegotiationMessage = (
  connection: LocalTrackPublisher,
  streamType: 'high' | 'low',
  sdp: string,
) => ({ state: 'negotiation', stream_type: streamType, p2p_id: connection.pc.ID, sdp });

/**
 * Audio and video are read from the connection's options at the time of the call, so a change made
 * before the offer is already included.
 */
export const subscribeMessage = (
  connection: RemoteTrackSubscriber,
  offer: OfferMessage,
  { mode, codec }: ClientTraits,
) => ({
  stream_id: connection.getUserId(),
  audio: connection.subscribeOptions.audio,
  video: connection.subscribeOptions.video,
  mode,
  codec,
  p2p_id: connection.pc.ID,
  sdp: JSON.stringify(offer),
  tcc: Boolean(SdkParameters.SUBSCRIBE_TCC),
  extend: SdkParameters.SUB_EXTEND,
});
