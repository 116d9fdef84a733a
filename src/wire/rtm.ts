/*
 * Describes the messaging socket's protocol twice, as proto3 text for the codec and as TypeScript
 * types for callers, with the codes and limits that belong to it. `encodePacket` turns a body into
 * bytes under its message name and wraps both in a `Packet`; `decodePacket` opens the wrapper
 * first, since only the name tells how to read the body. Both go through the one `rtmSchema`. The
 * types are tied to the schema text by casts alone, so a field added, renamed or retyped has to
 * change in both places or the compiler will not notice.
 */
import { ProtoSchema, type ProtoMessage } from './proto';

/** Packets of the messaging socket. One binary websocket frame is one `Packet`. */
export const RTM_SCHEMA = `
syntax = "proto3";
// One binary websocket frame = one Packet: "name" is the packet's name, "body" its message.
message Packet { string name = 1; bytes body = 2; }

// login and upkeep
message UserLogin    { string appId = 1; string account = 2; string ticket = 3; uint64 instance = 4; uint32 env = 5; uint64 loginOpt = 6; bool relogin = 7; }
message UserLoginRet { uint32 code = 1; uint64 ms = 2; }
message Ping         { uint64 ms = 1; }
message Pong         { uint64 ms = 1; }
message UserDrop     { uint32 code = 1; }
message TokenExpired { }
message UserQuit     { }

// channels
message GroupEnter   { string account = 1; uint64 seq = 2; }
message GroupReply   { uint64 seq = 1; uint32 code = 2; }
message GroupLeave   { string account = 1; uint64 seq = 2; }
message GroupEnterNotice { string group = 1; string account = 2; uint64 ms = 3; }
message GroupLeaveNotice { string group = 1; string account = 2; uint64 ms = 3; }
message GroupCountNotice { string group = 1; uint32 memberCount = 2; uint64 ms = 3; }
message GroupCountGet    { uint64 seq = 1; repeated string groups = 2; }
message GroupInfo        { string group = 1; uint32 memberCount = 2; }
message GroupCountRet    { uint64 seq = 1; uint32 code = 2; repeated GroupInfo groupInfos = 3; }
message GroupMembersGet  { uint64 seq = 1; string group = 2; }
message GroupMembersRet  { uint64 seq = 1; uint32 code = 2; repeated string accounts = 3; }

// messages, both directions
enum MessageKind { TEXT = 0; RAW = 1; FILE = 2; IMAGE = 3; CALL = 4; }
message Message {
  uint64 dialogue = 1; uint64 sequence = 2; uint64 instance = 3;
  string src = 4; string dst = 5; bool toPeer = 6;
  MessageKind kind = 7; bytes payload = 8; string description = 9; bool compressed = 10;
  bool offline = 11; bool historical = 12; uint32 retry = 13; uint64 ms = 14;
}
// The payload of a FILE or IMAGE message.
message Media {
  string mediaId = 1; string fileName = 2; double size = 3; bytes thumbnail = 4;
  double width = 5; double height = 6; double thumbnailWidth = 7; double thumbnailHeight = 8;
}
message Ack { uint64 dialogue = 1; uint64 sequence = 2; uint64 instance = 3; uint32 code = 4; }

// peer online status
message UserInfo           { string account = 1; uint64 ts = 2; }
message UserStatusGet      { uint64 seq = 1; repeated string accounts = 2; }
message UserStatusRet      { uint64 seq = 1; uint32 code = 2; repeated UserInfo userInfos = 3; }
message SubscribeError     { uint32 code = 1; string account = 2; }
message UserSubscribe      { uint64 seq = 1; repeated string accounts = 2; }
message UserSubscribeRet   { uint64 seq = 1; uint32 code = 2; repeated SubscribeError errors = 3; }
message UserUnsubscribe    { uint64 seq = 1; repeated string accounts = 2; }
message UserNotice         { string account = 1; uint32 state = 2; uint64 seq = 3; }

// attributes
enum AttributeOp { SET = 0; MERGE = 1; DELETE = 2; CLEAR = 3; KEYS = 4; GET = 5; }
message Attribute     { string key = 1; string value = 2; uint64 ms = 3; string origin = 4; }
message AttributeReq  { uint64 seq = 1; AttributeOp op = 2; bool channel = 3; string id = 4; repeated Attribute attributes = 5; repeated string keys = 6; bool notify = 7; }
message AttributeRet  { uint64 seq = 1; uint32 code = 2; repeated string keys = 3; repeated Attribute attributeInfos = 4; repeated Attribute attributeMaps = 5; }
message GroupAttributeAlt { string group = 1; uint64 seq = 2; repeated Attribute attributeMaps = 3; }

// file index
message FileUploadIndexGet { uint64 seq = 1; bytes hash = 2; uint32 size = 3; }
message FileUploadIndexRet { uint64 seq = 1; repeated uint32 servers = 2; uint32 unit = 3; }
message FileUploadIndexFin { uint64 seq = 1; uint32 unit = 2; uint32 zone = 3; }
message FileUploadIndexErr { uint64 seq = 1; uint32 code = 2; }
message FileUploadIndexSet { uint64 seq = 1; repeated uint32 servers = 2; bytes hash = 3; uint32 unit = 4; }
message FileDownloadIndexGet { uint64 seq = 1; uint32 size = 2; uint32 zone = 3; uint32 unit = 4; bytes hash = 5; }
message FileDownloadIndexRet { uint64 seq = 1; repeated uint32 servers = 2; repeated uint32 backups = 3; uint32 unit = 4; }
`;

/**
 * Built once when the module loads and used for both directions. It is exported because `Media`
 * has no entry in `RtmPackets` and so has to be coded with the schema directly.
 */
export const rtmSchema = new ProtoSchema(RTM_SCHEMA);

/**
 * The numbers repeat the enum of the same name in the schema text and have to stay equal to it.
 * TEXT is 0, the proto3 default, so a message that leaves `kind` out is a text.
 */
export const MessageKind = { TEXT: 0, RAW: 1, FILE: 2, IMAGE: 3, CALL: 4 } as const;
/**
 * The union 0 | 1 | 2 | 3 | 4. It may share its name with the constant because types and values
 * have separate namespaces.
 */
export type MessageKind = (typeof MessageKind)[keyof typeof MessageKind];

/** Codes of `UserLoginRet`. */
export const LoginCode = { ok: 0, badTicket: 1, instanceDropped: 2 } as const;

/** Codes of `GroupReply`. */
export const EnterCode = { ok: 0, notAMember: 3, tooManyChannels: 5 } as const;

/** Codes of the answers about peers, members, attributes and files. */
export const RequestCode = {
  ok: 0,
  failed: 1,
  malformed: 2,
  notAMember: 3,
  overLimit: 4,
  notFound: 6,
} as const;

/** `state` of `UserNotice`. */
export const UserState = { offline: 0, online: 1, unreachable: 2 } as const;
export type UserState = (typeof UserState)[keyof typeof UserState];

/**
 * Has to match the schema's `AttributeOp`. As SET is 0, a request without `op` reads as SET; any
 * other operation must be named.
 */
export const AttributeOp = { SET: 0, MERGE: 1, DELETE: 2, CLEAR: 3, KEYS: 4, GET: 5 } as const;

/** What the client checks before it asks, and the service again. */
export const RtmLimit = {
  joinedChannels: 20,
  countedChannels: 32,
  followedPeers: 512,
  attributeKeyLength: 512,
  fileBytes: 33_554_432,
} as const;

/** Sizes are those of the values, in bytes of UTF-8. */
export interface AttributeLimits {
  /**
   * Inclusive: a value of 8192 bytes passes a limit of 8192, one of 8193 does not.
   */
  maxAttrValueSize: number;
  maxAttrsCount: number;
  /**
   * For the sum over all values. Keys are not counted in it.
   */
  maxTotalSize: number;
}
export const USER_ATTRIBUTES: AttributeLimits = {
  maxAttrValueSize: 8192,
  maxAttrsCount: 32,
  maxTotalSize: 16_384,
};
/**
 * The override has to follow the spread, or the user total would win. With 8192 bytes a value, two
 * full values exhaust a user's 16384 and four a channel's 32768, long before the count of 32
 * matters.
 */
export const CHANNEL_ATTRIBUTES: AttributeLimits = { ...USER_ATTRIBUTES, maxTotalSize: 32_768 };

/** Whether values of these sizes may stand together. */
export const attributesFit = (sizes: number[], limits: AttributeLimits): boolean =>
  sizes.length <= limits.maxAttrsCount &&
  sizes.every((size) => size <= limits.maxAttrValueSize) &&
  sizes.reduce((sum, size) => sum + size, 0) <= limits.maxTotalSize;

/** Files travel in chunks of so many bytes; the service names the unit. */
export const chunkBytes = (unit: number): number => 32_768 * unit;
/**
 * Rounds up so that a last, partly filled chunk counts: 70000 bytes at unit 1 are 70000 / 32768 =
 * 2.14, thus 3 chunks. An empty file has 0 chunks. `unit` must be above zero, because the division
 * by `chunkBytes(0)` gives Infinity or NaN.
 */
export const chunkCountOf = (size: number, unit: number): number => Math.ceil(size / chunkBytes(unit));

/** On the chunk servers. They do spell it this way. */
export const ChunkPath = { upload: '/api/v1/chuck/upload', download: '/api/v1/chuck/download' } as const;

/** Codes of `Ack`. */
export const AckCode = { delivered: 0, peerOffline: 1 } as const;

/** Why the service ended a session (`UserDrop`). */
export const DropCode = { remoteLogin: 11, userBanned: 14, addressBanned: 15, channelBanned: 16 } as const;

/** Codes of the access point. */
export const AccessCode = {
  ok: 0,
  unknownApp: 1,
  badToken: 2,
  tokenOfAnother: 3,
  tokenExpired: 4,
  refused: 5,
} as const;

export interface AccessRequest {
  appId: string;
  uid: string;
  token: string;
  area: string[];
  /** Decimal text of a 64-bit number: one running client. */
  instance: string;
}

export interface AccessReply {
  code: number;
  ticket: string;
  /** Entry k is for socket slot k. */
  edges: string[];
  isAreaCN: boolean;
}

/**
 * The 64-bit fields are `bigint` and the 32-bit ones `number`, here and in the types below. The
 * two do not mix in arithmetic, so a `ms` or `seq` needs an explicit conversion first.
 */
export interface UserLogin {
  appId: string;
  account: string;
  ticket: string;
  instance: bigint;
  env: number;
  loginOpt: bigint;
  relogin: boolean;
}
export interface UserLoginRet {
  code: number;
  ms: bigint;
}
export interface Ping {
  ms: bigint;
}
export interface Pong {
  ms: bigint;
}
export interface UserDrop {
  code: number;
}
/**
 * A message without fields: only an empty object fits the type, and the packet's name carries all
 * the meaning.
 */
export type TokenExpired = Record<string, never>;
export type UserQuit = Record<string, never>;
export interface GroupEnter {
  account: string;
  seq: bigint;
}
/**
 * Answers both `GroupEnter` and `GroupLeave`. It names neither the channel nor the request, so
 * `seq` is the only link back, and whoever sends must remember what each number stood for.
 */
export interface GroupReply {
  seq: bigint;
  code: number;
}
export interface GroupLeave {
  account: string;
  seq: bigint;
}
export interface GroupEnterNotice {
  group: string;
  account: string;
  ms: bigint;
}
export interface GroupLeaveNotice {
  group: string;
  account: string;
  ms: bigint;
}
export interface GroupCountNotice {
  group: string;
  memberCount: number;
  ms: bigint;
}
export interface GroupCountGet {
  seq: bigint;
  groups: string[];
}
export interface GroupInfo {
  group: string;
  memberCount: number;
}
export interface GroupCountRet {
  seq: bigint;
  code: number;
  groupInfos: GroupInfo[];
}
export interface GroupMembersGet {
  seq: bigint;
  group: string;
}
export interface GroupMembersRet {
  seq: bigint;
  code: number;
  accounts: string[];
}
export interface Message {
  dialogue: bigint;
  sequence: bigint;
  instance: bigint;
  src: string;
  dst: string;
  toPeer: boolean;
  /**
   * A plain `number`, not the `MessageKind` union, so the compiler does not rule out other values
   * and a switch over it needs a default branch.
   */
  kind: number;
  /**
   * For FILE and IMAGE these bytes are themselves an encoded `Media`, which takes a second
   * decoding; `decodePacket` leaves them as they are.
   */
  payload: Uint8Array;
  description: string;
  compressed: boolean;
  offline: boolean;
  historical: boolean;
  retry: number;
  ms: bigint;
}
/**
 * Travels inside `Message.payload`, never as a packet of its own. Being a type alias and not an
 * interface, it can be assigned to a type with an index signature without a cast.
 */
export type Media = {
  mediaId: string;
  fileName: string;
  size: number;
  thumbnail: Uint8Array;
  width: number;
  height: number;
  thumbnailWidth: number;
  thumbnailHeight: number;
};
/**
 * Repeats the three numbers of the `Message` it answers. It has no `src` or `dst`, so the sender
 * has to match on those numbers.
 */
export interface Ack {
  dialogue: bigint;
  sequence: bigint;
  instance: bigint;
  code: number;
}
export interface UserInfo {
  account: string;
  ts: bigint;
}
export interface UserStatusGet {
  seq: bigint;
  accounts: string[];
}
export interface UserStatusRet {
  seq: bigint;
  code: number;
  userInfos: UserInfo[];
}
export interface SubscribeError {
  code: number;
  account: string;
}
export interface UserSubscribe {
  seq: bigint;
  accounts: string[];
}
export interface UserSubscribeRet {
  seq: bigint;
  code: number;
  errors: SubscribeError[];
}
export interface UserUnsubscribe {
  seq: bigint;
  accounts: string[];
}
export interface UserNotice {
  account: string;
  state: number;
  seq: bigint;
}
export interface Attribute {
  key: string;
  value: string;
  ms: bigint;
  origin: string;
}
export interface AttributeReq {
  seq: bigint;
  op: number;
  channel: boolean;
  id: string;
  attributes: Attribute[];
  keys: string[];
  notify: boolean;
}
export interface AttributeRet {
  seq: bigint;
  code: number;
  keys: string[];
  attributeInfos: Attribute[];
  attributeMaps: Attribute[];
}
export interface GroupAttributeAlt {
  group: string;
  seq: bigint;
  attributeMaps: Attribute[];
}
export interface FileUploadIndexGet {
  seq: bigint;
  hash: Uint8Array;
  size: number;
}
export interface FileUploadIndexRet {
  seq: bigint;
  servers: number[];
  unit: number;
}
export interface FileUploadIndexFin {
  seq: bigint;
  unit: number;
  zone: number;
}
/**
 * The refusal of an upload index is a packet of its own, because `FileUploadIndexRet` has no
 * `code`. Whoever waits for a `seq` has to be ready for either packet.
 */
export interface FileUploadIndexErr {
  seq: bigint;
  code: number;
}
export interface FileUploadIndexSet {
  seq: bigint;
  servers: number[];
  hash: Uint8Array;
  unit: number;
}
export interface FileDownloadIndexGet {
  seq: bigint;
  size: number;
  zone: number;
  unit: number;
  hash: Uint8Array;
}
export interface FileDownloadIndexRet {
  seq: bigint;
  servers: number[];
  backups: number[];
  unit: number;
}

/** Every packet by its name. */
export interface RtmPackets {
  UserLogin: UserLogin;
  UserLoginRet: UserLoginRet;
  Ping: Ping;
  Pong: Pong;
  UserDrop: UserDrop;
  TokenExpired: TokenExpired;
  UserQuit: UserQuit;
  GroupEnter: GroupEnter;
  GroupReply: GroupReply;
  GroupLeave: GroupLeave;
  GroupEnterNotice: GroupEnterNotice;
  GroupLeaveNotice: GroupLeaveNotice;
  GroupCountNotice: GroupCountNotice;
  GroupCountGet: GroupCountGet;
  GroupInfo: GroupInfo;
  GroupCountRet: GroupCountRet;
  GroupMembersGet: GroupMembersGet;
  GroupMembersRet: GroupMembersRet;
  Message: Message;
  Ack: Ack;
  UserInfo: UserInfo;
  UserStatusGet: UserStatusGet;
  UserStatusRet: UserStatusRet;
  SubscribeError: SubscribeError;
  UserSubscribe: UserSubscribe;
  UserSubscribeRet: UserSubscribeRet;
  UserUnsubscribe: UserUnsubscribe;
  UserNotice: UserNotice;
  Attribute: Attribute;
  AttributeReq: AttributeReq;
  AttributeRet: AttributeRet;
  GroupAttributeAlt: GroupAttributeAlt;
  FileUploadIndexGet: FileUploadIndexGet;
  FileUploadIndexRet: FileUploadIndexRet;
  FileUploadIndexFin: FileUploadIndexFin;
  FileUploadIndexErr: FileUploadIndexErr;
  FileUploadIndexSet: FileUploadIndexSet;
  FileDownloadIndexGet: FileDownloadIndexGet;
  FileDownloadIndexRet: FileDownloadIndexRet;
}
/**
 * These keys double as message names in the schema text: `encodePacket` passes them on unchanged,
 * so a key without a message of that name could not be encoded.
 */
export type RtmPacketName = keyof RtmPackets;
/**
 * Builds one `{ name, body }` pair for each packet and then takes the union of them. Checking
 * `name` therefore narrows `body`: after `packet.name === 'Pong'`, `packet.body.ms` is a `bigint`.
 */
export type RtmPacket = { [N in RtmPacketName]: { name: N; body: RtmPackets[N] } }[RtmPacketName];

/** Fields left out take their default. */
export function encodePacket<N extends RtmPacketName>(name: N, body: Partial<RtmPackets[N]>): Uint8Array {
  // Encodes from the inside out, since `Packet.body` is a bytes field and needs the finished
  // message. `name` is used twice, as the schema to encode with and as the label the receiver
  // looks up, so the two cannot disagree.
  return rtmSchema.encode('Packet', { name, body: rtmSchema.encode(name, body as ProtoMessage) });
}

/** Throws when the bytes are no packet of this schema. */
export function decodePacket(bytes: Uint8Array): RtmPacket {
  // At this point `name` is any text the peer sent; the cast tells the compiler its type but
  // checks nothing about its content.
  const { name, body } = rtmSchema.decode('Packet', bytes) as { name: string; body: Uint8Array };
  // `Packet` needs its own test because the schema does contain it: a wrapper inside a wrapper
  // would pass `has` and come out under a name that `RtmPacket` lacks. The check stands before the
  // second decoding, which needs a known message name.
  if (name === 'Packet' || !rtmSchema.has(name)) throw new Error('unknown packet');
  // The double cast is needed because the compiler cannot see that a name known only at run time
  // and the body decoded under it belong together.
  return { name, body: rtmSchema.decode(name, body) } as unknown as RtmPacket;
}

/** Sender of the services' own messages; nobody may log in under this name. */
export const SERVICE_ACCOUNT = 'server';
