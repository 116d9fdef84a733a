/** The frames of the RTC gateway's socket and the answers of the RTC access points. */

/** Requests. The gateway answers each one by its `_id`. */
export type SignalRequestType =
  | 'JOIN'
  | 'REJOIN'
  | 'LEAVE'
  | 'PING'
  | 'PUBLISH'
  | 'UNPUBLISH'
  | 'SUBSCRIBE'
  | 'UNSUBSCRIBE'
  | 'SUBSCRIBE_CHANGE'
  | 'SET_CLIENT_ROLE'
  | 'SWITCH_VIDEO_STREAM'
  | 'SET_FALLBACK_OPTION'
  | 'PICK_SVC_LAYER'
  | 'RENEW_TOKEN'
  | 'GATEWAY_INFO'
  | 'TRAFFIC_STATS'
  | 'DATA_STREAM'
  | 'SEND_METADATA';

/** One-way frames of the client: the gateway never answers them. */
export type OneWayType =
  | 'PING_BACK'
  | 'publish_stats'
  | 'publish_related_stats'
  | 'subscribe_stats'
  | 'subscribe_related_stats';

export interface RequestFrame {
  _id: string;
  _type: SignalRequestType;
  _message: Record<string, unknown>;
}
export interface AnswerFrame {
  _id: string;
  _result: 'success' | 'failed';
  /**
   * Of a refusal: `code`, a `ServerErrorCode`, and `reason`. A JOIN refused with
   * ERR_JOIN_BY_MULTI_IP also has `option`: `uni_lbs_ip` and `gateway_ip` of the way to take instead.
   */
  _message: Record<string, unknown>;
}
export interface OneWayFrame {
  _type: OneWayType;
  _message: Record<string, unknown>;
}

/** One user as the answer to REJOIN lists it; the client replays it as pushes. */
export interface PeerState {
  uid: number;
  uint_id: number;
  audio_mute: boolean;
  video_mute: boolean;
  audio_enable_local: boolean;
  video_enable_local: boolean;
  audio: boolean;
  video: boolean;
}

export interface TrafficStats {
  /** Quality up and down: 0 unknown, 1 best to 5 worst, 6 down. */
  B_unq: number;
  B_dnq: number;
  /** Half the round trip in ms. */
  B_acd: number;
  peer_delay: PeerDelay[];
}
export interface PeerDelay {
  peer_uid: number;
  B_ad: number;
  B_vd: number;
  B_ed: number;
  B_punq: number;
  B_pdnq: number;
  /** Ms since the peer began to publish audio, video; else 0. */
  B_ppad: number;
  B_ppvd: number;
  /** 0 high, 1 low. */
  B_st: number;
}

type Someone = { uid: number };
type Numbered = { uid: number; uint_id: number };

/** Pushes of the gateway by kind. They never carry an `_id`. */
export interface ServerPushes {
  ON_USER_ONLINE: Numbered;
  ON_USER_OFFLINE: { uid: number; reason: string };
  ON_ADD_AUDIO_STREAM: Numbered;
  ON_ADD_VIDEO_STREAM: Numbered;
  ON_REMOVE_STREAM: Numbered;
  ON_P2P_LOST: { p2pid: number };
  MUTE_AUDIO: Someone;
  UNMUTE_AUDIO: Someone;
  MUTE_VIDEO: Someone;
  UNMUTE_VIDEO: Someone;
  ENABLE_LOCAL_AUDIO: Someone;
  DISABLE_LOCAL_AUDIO: Someone;
  ENABLE_LOCAL_VIDEO: Someone;
  DISABLE_LOCAL_VIDEO: Someone;
  ON_NOTIFICATION: { code: number };
  ON_USER_BANNED: { error_code: number };
  ON_UPLINK_STATS: { B_uab: number; B_fir: number };
  ON_CRYPT_ERROR: Record<string, never>;
  ON_TOKEN_PRIVILEGE_WILL_EXPIRE: Record<string, never>;
  ON_TOKEN_PRIVILEGE_DID_EXPIRE: Record<string, never>;
  ON_STREAM_FALLBACK_UPDATE: { stream_id: number; stream_type: number };
  ON_PUBLISH_STREAM: { proxy?: string };
}
export type ServerPushType = keyof ServerPushes;

/** `X-Packet-URI` of the access-point requests. */
export const PacketUri = { configuration: 54, edgeAllocation: 61, chooseServer: 69, textUserId: 72 } as const;

/** Answer of "choose server". It comes back whole in JOIN as `ap_response`. */
export interface ChooseServerReply {
  code: number;
  uid: number;
  cid: number;
  /** Empty with code 0: the client asks again. */
  addresses: { ip: string; port: number; ticket?: string }[];
  /** Key 8: the vendor id as decimal text. */
  detail: Record<string, string>;
}

/**
 * Codes of the access points and the gateway, spelt as every peer spells them.
 * A two-way enumeration: `ServerErrorCode[110]` is "ERR_NO_AUTHORIZED".
 */
export enum ServerErrorCode {
  K_TIMESTAMP_EXPIRED = 2,
  K_CHANNEL_PERMISSION_INVALID,
  K_CERTIFICATE_INVALID,
  K_CHANNEL_NAME_EMPTY,
  K_CHANNEL_NOT_FOUND,
  K_TICKET_INVALID,
  K_CHANNEL_CONFLICTED,
  K_SERVICE_NOT_READY,
  K_SERVICE_TOO_HEAVY,
  K_UID_BANNED = 14,
  K_IP_BANNED,
  K_CHANNEL_BANNED,
  WARN_NO_AVAILABLE_CHANNEL = 103,
  WARN_LOOKUP_CHANNEL_TIMEOUT,
  WARN_LOOKUP_CHANNEL_REJECTED,
  WARN_OPEN_CHANNEL_TIMEOUT,
  WARN_OPEN_CHANNEL_REJECTED,
  WARN_REQUEST_DEFERRED,
  ERR_DYNAMIC_KEY_TIMEOUT,
  ERR_NO_AUTHORIZED,
  ERR_VOM_SERVICE_UNAVAILABLE,
  ERR_NO_CHANNEL_AVAILABLE_CODE,
  ERR_MASTER_VOCS_UNAVAILABLE = 114,
  ERR_INTERNAL_ERROR,
  ERR_NO_ACTIVE_STATUS,
  ERR_INVALID_UID,
  ERR_DYNAMIC_KEY_EXPIRED,
  ERR_STATIC_USE_DYANMIC_KE,
  ERR_DYNAMIC_USE_STATIC_KE,
  ERR_NO_VOCS_AVAILABLE = 2000,
  ERR_NO_VOS_AVAILABLE,
  ERR_JOIN_CHANNEL_TIMEOUT,
  ERR_REPEAT_JOIN_CHANNEL,
  ERR_JOIN_BY_MULTI_IP,
  ERR_NOT_JOINED = 2011,
  ERR_REPEAT_JOIN_REQUEST,
  ERR_INVALID_VENDOR_KEY,
  ERR_INVALID_STRINGUID = 2015,
  ERR_TOO_MANY_USERS,
  ERR_SET_CLIENT_ROLE_TIMEOUT,
  ERR_SET_CLIENT_ROLE_NO_PERMISSION,
  ERR_SET_CLIENT_ROLE_ALREADY_IN_USE,
  ERR_PUBLISH_REQUEST_INVALID,
  ERR_SUBSCRIBE_REQUEST_INVALID,
  ERR_NOT_SUPPORTED_MESSAGE,
  ERR_ILLEAGAL_PLUGIN,
  ERR_REJOIN_USER_NOT_JOINED = 2025,
  ILLEGAL_AES_PASSWORD = 2028,
  ILLEGAL_CLIENT_ROLE_LEVEL,
  ERR_TEST_RECOVER = 9000,
  ERR_TEST_TRYNEXT,
  ERR_TEST_RETRY,
}

const nameOf = (code: number): string => ServerErrorCode[code] ?? String(code);

const ACCESS_RETRIES = new Set([9, 10, 103, 104, 105, 106, 107, 108, 111, 112, 114, 115, 2000, 2001]);

/** What an access point's refusal means: its text, and whether asking again may help. */
export const getApErrorInfo = (code: number): { desc: string; retry: boolean } => ({
  desc: nameOf(code),
  retry: ACCESS_RETRIES.has(code),
});

export type GatewayAction = 'success' | 'failed' | 'quit' | 'retry' | 'tryNext' | 'recover';

const GATEWAY_ACTIONS = new Map<number, GatewayAction>([
  [0, 'success'],
  ...[14, 15, 16, 109, 110, 118, 2003].map((code) => [code, 'quit'] as const),
  ...[9, 10, 2000, 2001, 9001].map((code) => [code, 'tryNext'] as const),
  [9000, 'recover'],
  [9002, 'retry'],
]);

/** What a gateway notification asks of the client. */
export const getGatewayErrorInfo = (code: number): { action: GatewayAction; desc: string } => ({
  action: GATEWAY_ACTIONS.get(code) ?? 'failed',
  desc: nameOf(code),
});
