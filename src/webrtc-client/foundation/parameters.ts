import { hosts } from '../../wire/settings';
import { randomId } from './ids';

type SdpModifier = (sdp: string) => string;

/** Hosts of the media network's services, as an area lists them. */
export interface ServiceHosts {
  WEBCS_DOMAIN: string[];
  WEBCS_DOMAIN_BACKUP_LIST: string[];
  PROXY_CS: string[];
  CDS_AP: string[];
  ACCOUNT_REGISTER: string[];
  UAP_AP: string[];
  EVENT_REPORT_DOMAIN: string[];
  EVENT_REPORT_BACKUP_DOMAIN: string[];
  LOG_UPLOAD_SERVER: string[];
  PROXY_SERVER_TYPE3: string[];
}

/** Of these the table holds one host, the first. */
type SingleHost =
  | 'EVENT_REPORT_DOMAIN'
  | 'EVENT_REPORT_BACKUP_DOMAIN'
  | 'LOG_UPLOAD_SERVER'
  | 'PROXY_SERVER_TYPE3';

/** Read when asked: the page's settings may come later than this module. */
export function serviceHosts(): ServiceHosts {
  const main = [hosts.main];
  return {
    WEBCS_DOMAIN: main,
    WEBCS_DOMAIN_BACKUP_LIST: main,
    PROXY_CS: main,
    CDS_AP: main,
    ACCOUNT_REGISTER: main,
    UAP_AP: main,
    EVENT_REPORT_DOMAIN: [hosts.rtcReport],
    EVENT_REPORT_BACKUP_DOMAIN: [hosts.rtcReport],
    LOG_UPLOAD_SERVER: main,
    PROXY_SERVER_TYPE3: main,
  };
}

/** The table's form of an area's hosts. */
export const hostParameters = (servers: ServiceHosts) => ({
  ...servers,
  EVENT_REPORT_DOMAIN: servers.EVENT_REPORT_DOMAIN[0] ?? '',
  EVENT_REPORT_BACKUP_DOMAIN: servers.EVENT_REPORT_BACKUP_DOMAIN[0] ?? '',
  LOG_UPLOAD_SERVER: servers.LOG_UPLOAD_SERVER[0] ?? '',
  PROXY_SERVER_TYPE3: servers.PROXY_SERVER_TYPE3[0] ?? '',
});

/** Intervals and time-outs are in ms. */
export interface ParameterTable extends Omit<ServiceHosts, SingleHost>, Record<SingleHost, string> {
  PROXY_SERVER_TYPE2: string;
  /** When not empty: used in place of the gateways that the access points name. */
  GATEWAY_ADDRESS: { ip: string; port: number }[];
  /** When set: the gateway's websocket goes to this URL. */
  GATEWAY_WSS_ADDRESS: string;
  LIVE_STREAMING_ADDRESS: string | string[];

  AREAS: string[];
  /** Empty: `AREAS` tells where, and the access points get its codes. */
  CODE: string;
  /** How many hosts of a list one request uses. */
  AJAX_REQUEST_CONCURRENT: number;
  /** How many of them race at a time. */
  FRAGEMENT_LENGTH: number;
  HTTP_CONNECT_TIMEOUT: number;
  CONFIG_DISTRIBUTE_INTERVAL: number;

  EVENT_REPORT_SEND_INTERVAL: number;
  NORMAL_EVENT_QUEUE_CAPACITY: number;
  /** Custom reports per 5 s. */
  CUSTOM_REPORT_LIMIT: number;
  /** Tags of API records that are not sent. */
  NOT_REPORT_EVENT: string[];
  SHOW_REPORT_INVOKER_LOG: boolean;
  UPLOAD_LOG: boolean;
  PROCESS_ID: string;
  REPORT_STATS: boolean;
  REPORT_APP_SCENARIO: unknown;

  /** Unanswered pings after which the gateway's silence is looked at. */
  PING_PONG_TIME_OUT: number;
  WEBSOCKET_TIMEOUT_MIN: number;
  MAX_UPLOAD_CACHE: number;
  UPLOAD_CACHE_INTERVAL: number;
  JOIN_EXTEND: unknown;
  PUB_EXTEND: unknown;
  SUB_EXTEND: unknown;
  SUBSCRIBE_TCC: boolean;
  ENCRYPT_AES: boolean;

  CANDIDATE_TIMEOUT: number;
  CHROME_FORCE_PLAN_B: boolean;
  CUSTOM_PUB_OFFER_MODIFIER: SdpModifier | undefined;
  CUSTOM_PUB_ANSWER_MODIFIER: SdpModifier | undefined;
  CUSTOM_SUB_OFFER_MODIFIER: SdpModifier | undefined;
  CUSTOM_SUB_ANSWER_MODIFIER: SdpModifier | undefined;
  DSCP_TYPE: string;
  REMOVE_NEW_CODECS: boolean;
  AUDIO_SOURCE_VOLUME_UPDATE_INTERVAL: number;
  AUDIO_SOURCE_AVG_VOLUME_DURATION: number;
  AUDIO_VOLUME_INDICATION_INTERVAL: number;
  FORCE_TURN: boolean;
  TURN_ENABLE_TCP: boolean;
  TURN_ENABLE_UDP: boolean;
}

/**
 * The one table of settings of the WebRTC client. Its readers look a key up when they need it, so
 * a new value holds from the next use on. The set of keys never changes.
 */
export const SdkParameters: ParameterTable = Object.seal({
  ...hostParameters(serviceHosts()),
  PROXY_SERVER_TYPE2: hosts.main,
  GATEWAY_ADDRESS: [],
  GATEWAY_WSS_ADDRESS: '',
  LIVE_STREAMING_ADDRESS: '',

  AREAS: [],
  CODE: '',
  AJAX_REQUEST_CONCURRENT: 3,
  // At least the number of hosts asked: retries are unlimited, so a second slice would never start.
  FRAGEMENT_LENGTH: 3,
  HTTP_CONNECT_TIMEOUT: 5000,
  CONFIG_DISTRIBUTE_INTERVAL: 300_000,

  EVENT_REPORT_SEND_INTERVAL: 3000,
  NORMAL_EVENT_QUEUE_CAPACITY: 100,
  CUSTOM_REPORT_LIMIT: 20,
  NOT_REPORT_EVENT: [],
  SHOW_REPORT_INVOKER_LOG: false,
  UPLOAD_LOG: false,
  PROCESS_ID: randomId(16, 'process-'),
  REPORT_STATS: true,
  REPORT_APP_SCENARIO: undefined,

  PING_PONG_TIME_OUT: 3,
  WEBSOCKET_TIMEOUT_MIN: 10_000,
  MAX_UPLOAD_CACHE: 50,
  UPLOAD_CACHE_INTERVAL: 2000,
  JOIN_EXTEND: undefined,
  PUB_EXTEND: undefined,
  SUB_EXTEND: undefined,
  SUBSCRIBE_TCC: true,
  ENCRYPT_AES: true,

  CANDIDATE_TIMEOUT: 5000,
  CHROME_FORCE_PLAN_B: false,
  CUSTOM_PUB_OFFER_MODIFIER: undefined,
  CUSTOM_PUB_ANSWER_MODIFIER: undefined,
  CUSTOM_SUB_OFFER_MODIFIER: undefined,
  CUSTOM_SUB_ANSWER_MODIFIER: undefined,
  DSCP_TYPE: '',
  REMOVE_NEW_CODECS: false,
  AUDIO_SOURCE_VOLUME_UPDATE_INTERVAL: 400,
  AUDIO_SOURCE_AVG_VOLUME_DURATION: 3000,
  AUDIO_VOLUME_INDICATION_INTERVAL: 2000,
  FORCE_TURN: false,
  TURN_ENABLE_TCP: true,
  TURN_ENABLE_UDP: true,
});

const isKey = (key: unknown): key is keyof ParameterTable =>
  typeof key === 'string' && Object.hasOwn(SdkParameters, key);

/** Writes a key that the table has; anything else changes nothing. */
export function setParameter(key: unknown, value?: unknown): void {
  if (isKey(key)) Object.assign(SdkParameters, { [key]: value });
}

export const getParameter = (key: unknown): unknown => (isKey(key) ? SdkParameters[key] : undefined);
