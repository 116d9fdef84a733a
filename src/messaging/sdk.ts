/*
 * Gathers what an application needs to start messaging in one object: a factory that turns an app
 * id into a client, the parameter setter, the log levels and the state constants. Each call of the
 * factory builds its own context and logger, so two clients share neither.
 */
import { type InstanceOptions, RtmClient } from './client';
import { RtmContext } from './foundation/context';
import { CreateInstanceError } from './foundation/error-codes';
import { RtmInvalidArgumentError } from './foundation/errors';
import { LogFilter, Logger } from './foundation/logger';
import { setParameter } from './foundation/parameters';
import {
  ConnectionChangeReason,
  ConnectionState,
  PeerOnlineState,
  PeerSubscriptionOption,
} from './foundation/states';

function createInstance(appId: string, options: InstanceOptions = {}, areas?: string[]): RtmClient {
  // Plain JavaScript callers are not held by the type, so a number or an empty string has to fail
  // here, before any context exists.
  if (typeof appId !== 'string' || !appId)
    throw new RtmInvalidArgumentError(
      ['The %s in the arguments is invalid', 'appId'],
      CreateInstanceError.CREATE_INSTANCE_ERR_INVALID_ARGUMENT,
    );
  const { enableLogUpload = false, logFilter = LogFilter.INFO } = options;
  const context = new RtmContext(appId);
  // An empty array is truthy and is passed on too; only a missing list skips this.
  if (areas) context.setAreaConfig(areas);
  return new RtmClient(context, new Logger(logFilter), { enableLogUpload });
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
