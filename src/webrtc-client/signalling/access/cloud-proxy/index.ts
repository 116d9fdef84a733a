/** The way into the network from behind a firewall. Loaded by the joins that ask for it. */
import type { CloudProxyMode, JoinInfo, TurnServerEntry } from '../../../foundation';
import type { CancelToken } from '../../../foundation/http';
import { SdkParameters } from '../../../foundation/parameters';
import { DEFAULT_TURN_CONFIG } from '../../../foundation/presets';
import { reporter } from '../../../foundation/reporting/event-reporter';
import { logger } from '../../../foundation/reporting/logger';
import type { RetryConfig } from '../../../foundation/retry';
import { askAppCenter } from './app-center';
import { askProxyAccessPoints } from './proxy-access-point';
import { type CloudProxyResult, giveUpEmpty, type ProxySearch, TLS_PORT } from './step';
import { askWorkerManagers } from './worker-manager';

async function findRelays(search: ProxySearch): Promise<CloudProxyResult> {
  const mode = search.joinInfo.cloudProxyServer;
  if (mode !== 'normal' && mode !== '443only') return askProxyAccessPoints(search);
  const addresses = await askAppCenter(search);
  if (mode === 'normal') return askWorkerManagers(search, addresses);
  // Without a relay the media would go out directly, as if there were no proxy.
  return addresses.length ? { addresses, serverResponse: { tcpport: TLS_PORT } } : giveUpEmpty(search);
}

function setProxyServer(joinInfo: JoinInfo, host: string | undefined): void {
  joinInfo.proxyServer = host;
  reporter.setProxyServer(host);
  logger.setProxyServer(host);
}

function proxyHostOf({ cloudProxyServer: mode, proxyServer }: JoinInfo): string | undefined {
  if (mode === 'normal') return proxyServer;
  return mode === '443only' ? SdkParameters.PROXY_SERVER_TYPE2 : SdkParameters.PROXY_SERVER_TYPE3;
}

/** The port in an edge address is that of its web service; the relay has ports of its own. */
const hostOf = (address: string): string =>
  /^[^:/]+:\d+$/.test(address) ? new URL(`http://${address}`).hostname : address;

const relayOf = (
  address: string,
  given: CloudProxyResult['serverResponse'],
  mode: CloudProxyMode,
): TurnServerEntry => ({
  turnServerURL: hostOf(address),
  ...(mode !== 'proxy3' && { tcpport: given.tcpport || DEFAULT_TURN_CONFIG.tcpport }),
  ...(mode !== 'proxy4' && { udpport: given.udpport || DEFAULT_TURN_CONFIG.udpport }),
  username: given.username || DEFAULT_TURN_CONFIG.username,
  password: given.password || DEFAULT_TURN_CONFIG.password,
  forceturn: mode !== 'proxy4' && mode !== 'proxy5',
  security: mode === 'proxy5',
});

/** Gives the join its proxy and its media relays. A failure leaves everything as it was. */
export async function getCloudProxyServer(
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<void> {
  const mode = joinInfo.cloudProxyServer;
  if (mode === 'disabled') return;
  const { addresses, serverResponse } = await findRelays({ joinInfo, cancelToken, retryConfig });
  setProxyServer(joinInfo, proxyHostOf(joinInfo));
  if (mode === 'normal') setProxyServer(joinInfo, addresses[0]);
  const servers = addresses.map((address) => relayOf(address, serverResponse, mode));
  joinInfo.turnServer = { mode: 'manual', servers };
  logger.debug(`[${joinInfo.clientId}] set proxy server: ${joinInfo.proxyServer}, mode: ${mode}`);
}
