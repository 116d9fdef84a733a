/*
 * Wires up a new client: network settings first, then the gateway, then the event handlers, and
 * last the entry in the reporter's list. The client must already have its id and statistics
 * collector, since both go into the gateway. The gateway is returned for the caller to keep.
 */
import { checkClientRoleOptions, DEFAULT_RETRY_CONFIG, errorText, logger, VERSION } from '../foundation';
import { BUILD, reporter } from '../foundation/reporting/event-reporter';
import { GatewayClient, type ClientRoleOptions } from '../signalling/gateway';
import type { ClientConfig } from './config';
import { handleGatewayEvents } from './gateway-events';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { routeThroughProxy } from './settings';

function validRoleOptions(client: OrvanaRTCClient, options?: ClientRoleOptions) {
  if (!options) return undefined;
  try {
    checkClientRoleOptions(options);
    return { ...options };
  } catch (error) {
    // Bad role options don't stop the client from being made; they are logged and dropped, as if
    // none had been given.
    logger.warning(`[${client._clientId}]`, errorText(error));
    return undefined;
  }
}

/** Brings a new client into being, from its configuration to its seat at the gateway. */
export function setUpClient(client: OrvanaRTCClient, config: ClientConfig): GatewayClient {
  const { mode, codec, role } = config;
  if (config.proxyServer) routeThroughProxy(client, config.proxyServer);
  if (config.turnServer) client._turnServer = { mode: 'manual', servers: [config.turnServer] };
  const kind = `mode: ${mode}, codec: ${codec}`;
  logger.info(`[${client._clientId}] Initializing OrvanaRTC client v${VERSION} build: ${BUILD}, ${kind}`);
  const gateway = new GatewayClient({
    clientId: client._clientId,
    mode,
    codec,
    websocketRetryConfig: config.websocketRetryConfig ?? DEFAULT_RETRY_CONFIG,
    forceWaitGatewayResponse: config.forceWaitGatewayResponse ?? true,
    statsCollector: client._statsCollector,
    role,
    clientRoleOptions: validRoleOptions(client, config.clientRoleOptions),
  });
  // The gateway is passed along by itself because the caller receives it only when this function
  // returns.
  handleGatewayEvents(client, gateway);
  // Comes last, so that a failure above leaves no half-built client in the list.
  reporter.clientList.push(client);
  return gateway;
}
