import type { ChooseServerReply } from '../../wire/rtc';

export type CloudProxyMode = 'disabled' | 'normal' | '443only' | 'proxy3' | 'proxy4' | 'proxy5';

/** One media relay. A port of 0 or none isn't offered. */
export interface TurnServerEntry {
  turnServerURL: string;
  username: string;
  password: string;
  udpport?: number;
  tcpport?: number;
  /** Over TLS. */
  security?: boolean;
  /** Media goes through relays only. */
  forceturn?: boolean;
}

export interface TurnServerConfig {
  mode: 'auto' | 'manual' | 'original-manual' | 'off';
  /** In mode "original-manual" the browser's own records. */
  servers: TurnServerEntry[] | RTCIceServer[];
  serversFromGateway?: TurnServerEntry[];
}

/**
 * One join. Everybody holds the same record, so that a renewed session id or token reaches all who
 * work for this join.
 */
export interface JoinInfo {
  clientId: string;
  appId: string;
  /** Session id: 32 upper-case hexadecimal digits. */
  sid: string;
  cname: string;
  /** 0 while a text user id isn't resolved yet. */
  uid: number;
  stringUid?: string;
  /** The app id when the application joins without a token. */
  token: string;
  turnServer: TurnServerConfig;
  proxyServer?: string;
  cloudProxyServer: CloudProxyMode;
  optionalInfo?: string;
  aesmode?: string;
  /** The media secret, wrapped for the service. */
  aespassword?: string;
  aessalt?: string;

  // Known once a gateway has been chosen.
  cid?: number;
  vid?: string;
  apResponse?: ChooseServerReply;
  uni_lbs_ip?: string;
  /** "host:port". */
  gatewayAddrs?: string[];
  /** Written by the gateway client when the gateway sends it to other addresses. */
  multiIP?: { uni_lbs_ip?: string; gateway_ip?: string };
}
