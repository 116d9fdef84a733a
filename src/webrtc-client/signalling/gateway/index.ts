/** The client's seat in its channel: the socket to the gateway and what is said on it. */
export { GatewayClient, gatewayUrls } from './gateway-client';
