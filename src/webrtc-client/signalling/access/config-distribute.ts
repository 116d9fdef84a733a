import { PacketUri } from '../../../wire/rtc';
import type { JoinInfo } from '../../foundation';
import { getBrowserInfo } from '../../foundation/browser';
import { SdkEventEmitter } from '../../foundation/emitter';
import { ErrorCode, errorText, OrvanaRTCError } from '../../foundation/errors';
import type { CancelToken } from '../../foundation/http';
import { PromiseMutex } from '../../foundation/locks';
import { SdkParameters } from '../../foundation/parameters';
import { ApiName } from '../../foundation/reporting/api-names';
import { reporter } from '../../foundation/reporting/event-reporter';
import { logger } from '../../foundation/reporting/logger';
import { firstFulfilled, type RetryConfig, runWithRetry } from '../../foundation/retry';
import { VERSION } from '../../foundation/version';
import type { UplinkLimit } from '../../media';
import { accessPointUrl, askAccessPoint, firstHosts } from './request';

/** Bounds that the service sets for what is sent, in kbps. A limit is new when its id is. */
export interface BitrateLimit {
  id: string | number;
  uplink: UplinkLimit;
  low_stream_uplink?: { bitrate?: number };
}

/** Ms. A join goes on without settings rather than wait for them. */
const REQUEST_TIMEOUT = 1000;
/** One attempt at each access point; the next period brings the next one. */
const RETRY: RetryConfig = { timeout: 3000, timeoutFactor: 1.5, maxRetryCount: 1, maxRetryTimeout: 10_000 };
/** Characters in front of a setting's name that say which test it belongs to. */
const TAG_PREFIX = 4;

/** Settings that the service gives its clients. */
export interface DistributedConfig {
  limit_bitrate?: BitrateLimit;
  [name: string]: unknown;
}

interface ConfigReply {
  test_tags?: Record<string, string>;
}

function readTags(tags: Record<string, string>): DistributedConfig {
  try {
    const entries = Object.entries(tags).map(([key, value]) => {
      const [, setting] = JSON.parse(value) as unknown[];
      return [key.slice(TAG_PREFIX).trim(), setting];
    });
    return Object.fromEntries(entries);
  } catch {
    return {};
  }
}

function requestBody({ appId, cname, sid, proxyServer }: JoinInfo) {
  const { name, os } = getBrowserInfo();
  const client = { device: name, system: os, vendor: appId, version: VERSION };
  const features = { ...client, cname, sid, session_id: sid, detail: '', proxyServer };
  return { flag: 64, cipher_method: 0, features };
}

/** Fails only when it is cancelled; without an answer the settings are empty. */
export async function requestConfigDistribute(
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<DistributedConfig> {
  const data = requestBody(joinInfo);
  const requests = firstHosts(SdkParameters.CDS_AP).map((host) => {
    const url = accessPointUrl(host, joinInfo, 'config');
    const request = { url, uri: PacketUri.configuration, data, cancelToken, timeout: REQUEST_TIMEOUT };
    const mayRetry = (error: unknown) => (error as OrvanaRTCError).code !== ErrorCode.OPERATION_ABORTED;
    return runWithRetry(() => askAccessPoint<ConfigReply>(request), undefined, mayRetry, retryConfig);
  });
  let res: ConfigReply | null = null;
  let error: unknown[] | null = null;
  try {
    res = await firstFulfilled(requests);
  } catch (failures) {
    error = failures as unknown[];
    const [first] = error;
    if (first instanceof OrvanaRTCError && first.code === ErrorCode.OPERATION_ABORTED) throw first;
  } finally {
    for (const request of requests) request.cancel();
  }
  const options = { error, res };
  reporter.reportApiInvoke(joinInfo.sid, { name: ApiName.REQUEST_CONFIG_DISTRIBUTE, options }).onSuccess();
  return res?.test_tags ? readTags(res.test_tags) : {};
}

export const UPDATE_BITRATE_LIMIT = 'update_bitrate_limit';

export interface ConfigDistributeEvents {
  [UPDATE_BITRATE_LIMIT]: [limit: BitrateLimit];
}

const isComplete = ({ id, uplink }: BitrateLimit): boolean =>
  Boolean(id && uplink) && uplink.max_bitrate !== undefined && uplink.min_bitrate !== undefined;

/**
 * Fetches the service's settings while a client is joined. All clients of the page share one: the
 * latest join rules, and any client's end stops it.
 */
export class ConfigDistribute extends SdkEventEmitter<ConfigDistributeEvents> {
  private readonly mutex = new PromiseMutex('config-distribute');
  private join?: { joinInfo: JoinInfo; cancelToken: CancelToken };
  private interval?: ReturnType<typeof setInterval>;
  private configs?: DistributedConfig;

  startGetConfigDistribute(joinInfo: JoinInfo, cancelToken: CancelToken): void {
    this.stopGetConfigDistribute();
    this.join = { joinInfo, cancelToken };
    void this.updateConfigDistribute();
    this.interval = setInterval(
      () => void this.updateConfigDistribute(),
      SdkParameters.CONFIG_DISTRIBUTE_INTERVAL,
    );
  }

  /** The settings stay, and a running request still brings its own. */
  stopGetConfigDistribute(): void {
    clearInterval(this.interval);
    this.interval = undefined;
    this.join = undefined;
  }

  /** Resolves when no request is running. */
  async awaitConfigDistributeComplete(): Promise<void> {
    if (!this.mutex.isLocked) return;
    const unlock = await this.mutex.lock();
    unlock();
  }

  /** Never rejects. */
  async updateConfigDistribute(): Promise<void> {
    if (!this.join) {
      logger.debug('[config-distribute] get config distribute interrupted have no joininfo');
      return;
    }
    const { joinInfo, cancelToken } = this.join;
    const unlock = await this.mutex.lock();
    try {
      const configs = await requestConfigDistribute(joinInfo, cancelToken, RETRY);
      logger.debug('[config-distribute] get config distribute', JSON.stringify(configs));
      if (configs.limit_bitrate) this.handleBitrateLimit(configs.limit_bitrate);
      this.configs = configs;
    } catch (error) {
      const failure = new OrvanaRTCError(ErrorCode.NETWORK_RESPONSE_ERROR, errorText(error));
      logger.warning(`[config-distribute] ${failure}`);
    } finally {
      unlock();
    }
  }

  getBitrateLimit(): BitrateLimit | undefined {
    return this.configs?.limit_bitrate;
  }

  getLowStreamConfigDistribute(): BitrateLimit['low_stream_uplink'] {
    const limit = this.getBitrateLimit();
    return limit && { ...limit.low_stream_uplink };
  }

  /** Tells a limit that is complete and new. */
  handleBitrateLimit(limit: BitrateLimit): void {
    if (isComplete(limit) && limit.id !== this.getBitrateLimit()?.id) this.emit(UPDATE_BITRATE_LIMIT, limit);
  }
}

export const configDistribute = new ConfigDistribute();
