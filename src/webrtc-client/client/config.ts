import type { TurnServerEntry, VideoCodec } from '../foundation';
import type { RetryConfig } from '../foundation';
import type { ClientMode, ClientRole, ClientRoleOptions } from '../signalling/gateway';

export interface ClientConfig {
  mode: ClientMode;
  codec: VideoCodec;
  /** In mode "rtc" everybody is a host. */
  role?: ClientRole;
  clientRoleOptions?: ClientRoleOptions;
  /** Host through which requests, reports and log uploads go. */
  proxyServer?: string;
  turnServer?: TurnServerEntry;
  /** Of the requests to the access points. */
  httpRetryConfig?: Partial<RetryConfig>;
  /** Of the gateway's socket. */
  websocketRetryConfig?: Partial<RetryConfig>;
  /** False: a join fails with the first gateway that refuses it. */
  forceWaitGatewayResponse?: boolean;
}
