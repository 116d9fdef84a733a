export type { RtmChannel, RtmChannelEvents } from './channel';
export type { LoginOptions, RtmClient, RtmClientEvents } from './client';
export * from './error-codes';
export * from './errors';
export type { LocalInvitation, RemoteInvitation } from './invitations';
export type * from './messages';
export { type InstanceOptions, RtmSdk } from './sdk';
export { ConnectionChangeReason, ConnectionState, PeerOnlineState, PeerSubscriptionOption } from './states';
