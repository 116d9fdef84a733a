/*
 * Answers calls for cloud proxy, live streaming and media relay with NOT_SUPPORTED, mostly as a
 * rejection that goes through `reported`.
 */
import { ErrorCode, OrvanaRTCError } from '../foundation';
import type { ApiName } from '../foundation/reporting/api-names';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

/** Operations that the client has no means for so far. Each says so to its caller. */
const notSupported = (what: string): never => {
  throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, `there is no ${what}`);
};

/**
 * The async wrapper turns the throw of notSupported into a rejected promise, which `reported` can
 * follow like any other failed operation.
 */
const refuse = (client: OrvanaRTCClient | null, name: keyof typeof ApiName, what: string): Promise<never> =>
  reported(client, name, undefined, async () => notSupported(what));

export const startProxyServer = (client: OrvanaRTCClient) =>
  refuse(client, 'START_PROXY_SERVER', 'cloud proxy');

export const liveStreaming = (client: OrvanaRTCClient, name: keyof typeof ApiName) =>
  refuse(client, name, 'live streaming');

export const mediaRelay = (client: OrvanaRTCClient, name: keyof typeof ApiName) =>
  refuse(client, name, 'media relay');

/**
 * Throws at once instead of rejecting, and with no client at hand nothing is reported.
 */
export const createChannelMediaRelayConfiguration = () => notSupported('media relay');
