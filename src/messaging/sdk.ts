import { RtmClient } from './client';
import { RtmContext } from './context';
import { CreateInstanceError } from './error-codes';
import { RtmInvalidArgumentError } from './errors';
import { LogFilter, Logger } from './logger';
import { setParameter } from './parameters';
import { ConnectionChangeReason, ConnectionState, PeerOnlineState, PeerSubscriptionOption } from './states';

export interface InstanceOptions {
  enableLogUpload?: boolean;
  logFilter?: LogFilter;
}

function createInstance(appId: string, options: InstanceOptions = {}, areas?: string[]): RtmClient {
  if (typeof appId !== 'string' || !appId)
    throw new RtmInvalidArgumentError(
      ['The %s in the arguments is invalid', 'appId'],
      CreateInstanceError.CREATE_INSTANCE_ERR_INVALID_ARGUMENT,
    );
  const { enableLogUpload = false, logFilter = LogFilter.INFO } = options;
  return new RtmClient(new RtmContext(appId, areas), new Logger(logFilter), { enableLogUpload });
}

/** Where everything begins: settings of the page, then one client for each login. */
export const RtmSdk = {
  createInstance,
  setParameter,
  LOG_FILTER_OFF: LogFilter.OFF,
  LOG_FILTER_ERROR: LogFilter.ERROR,
  LOG_FILTER_INFO: LogFilter.INFO,
  LOG_FILTER_WARNING: LogFilter.WARNING,
  LOG_FILTER_DEBUG: LogFilter.DEBUG,
  ConnectionState,
  ConnectionChangeReason,
  PeerOnlineState,
  PeerSubscriptionOption,
};
export type RtmSdk = typeof RtmSdk;
