/** The client's seat in its channel: the socket to the gateway and what is said on it. */
export type { DisconnectedReason, GatewayConnectionState, RemoteStreamType, StateChange } from './events';
export { GatewayEvent, SignalEvent } from './events';
export { GatewayClient, gatewayUrls } from './gateway-client';
export type { ClientMode, ClientRole, ClientRoleOptions } from './roles';
