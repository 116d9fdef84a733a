/*
 * Holds what the steps of the proxy search share: the data handed between them, the race over the
 * access points, the ways to give up and the text form of answers. A race that nobody wins ends in
 * giveUp, so its caller sees either an abort or CAN_NOT_GET_PROXY_SERVER, not the single errors
 * behind it.
 */
import type { JoinInfo } from '../../../foundation';
import { ErrorCode, hasCode, OrvanaRTCError } from '../../../foundation/errors';
import type { CancelToken } from '../../../foundation/http';
import { SdkParameters } from '../../../foundation/parameters';
import { logger } from '../../../foundation/reporting/logger';
import { type Cancellable, fragmentedRace, type RetryConfig } from '../../../foundation/retry';
import { accessPointUrl } from '../request';

/** What every step of the search for a proxy works with. */
export interface ProxySearch {
  /**
   * getCloudProxyServer writes the result into this object only after the search has succeeded.
   */
  joinInfo: JoinInfo;
  cancelToken: CancelToken;
  retryConfig: Partial<RetryConfig>;
}

/** Where the media relays are. What is missing is taken from the default relay. */
export interface CloudProxyResult {
  addresses: string[];
  serverResponse: { tcpport?: number; udpport?: number; username?: string; password?: string };
}

export const TLS_PORT = 443;

/**
 * Matched by exact name, at any depth. A new credential field must be added here to stay out of
 * reports and logs.
 */
const SECRETS = new Set(['username', 'password', 'workerToken', 'token']);

/**
 * JSON.stringify calls this for each property and leaves out those that become undefined. Since
 * json_body is JSON text itself, it is parsed and sent through reportable again:
 * {"code":200,"token":"x"} becomes {"code":200}. Text that can't be parsed is replaced whole,
 * because secrets in it could not be found.
 */
function withoutSecrets(name: string, value: unknown): unknown {
  if (SECRETS.has(name)) return undefined;
  if (name !== 'json_body' || typeof value !== 'string') return value;
  try {
    return reportable(JSON.parse(value) as object);
  } catch {
    return 'unreadable';
  }
}

/** An answer as text for reports and logs. */
export const reportable = (answer: object): string => JSON.stringify(answer, withoutSecrets);

export const isAborted = (error: unknown): boolean => hasCode(error, ErrorCode.OPERATION_ABORTED);

/**
 * The abort is checked first because cancelling makes the requests fail too; otherwise a join that
 * was given up would be logged as one without a proxy.
 */
export function giveUp({ joinInfo, cancelToken }: ProxySearch, complaint: string, message = ''): never {
  if (cancelToken.aborted) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'cancel token canceled');
  logger.error(`[${joinInfo.clientId}] ${complaint}`);
  throw new OrvanaRTCError(ErrorCode.CAN_NOT_GET_PROXY_SERVER, message);
}

export const giveUpEmpty = (search: ProxySearch): never =>
  giveUp(search, 'can not get proxy server, empty proxy server list', 'empty proxy server list');

/** The first answer of any of the proxy's access points. */
export const raceAccessPoints = <T>(search: ProxySearch, ask: (url: string) => Cancellable<T>): Promise<T> =>
  fragmentedRace({
    fragementLength: SdkParameters.FRAGEMENT_LENGTH,
    referenceList: SdkParameters.PROXY_CS.map((host) => accessPointUrl(host, search.joinInfo)),
    asyncMapHandler: ask,
    allFailedhandler: () => giveUp(search, 'can not get proxy server after trying several times'),
  });
