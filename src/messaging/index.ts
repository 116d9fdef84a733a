export type { AttributeRecord, ChangeOptions } from './attributes/attribute-requests';
export type { TransferHandler } from './files/chunk-manager';
export type { UploadParams } from './files/upload-params';
export type { ChannelAttribute, ChannelAttributes } from './session/channel-attributes';
export type { RtmChannel, RtmChannelEvents } from './channels/channel';
export type { InstanceOptions, LoginOptions, RtmClient, RtmClientEvents } from './client';
export * from './foundation/error-codes';
export * from './foundation/errors';
export type { LocalInvitation, RemoteInvitation } from './peers/invitations';
export type * from './session/messages';
export { RtmSdk } from './sdk';
export {
  ConnectionChangeReason,
  ConnectionChangeReasonNumber,
  ConnectionState,
  ConnectionStateNumber,
  PeerOnlineState,
  PeerSubscriptionOption,
} from './foundation/states';
