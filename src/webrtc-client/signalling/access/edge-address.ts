import { localServices } from '../../../wire/settings';
import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';
import { logger } from '../../foundation/reporting/logger';

function edgeDomains(): { primary: string; secondary: string } {
  const { edgeDomain: primary, secondaryEdgeDomain: secondary = primary } = localServices();
  return { primary, secondary };
}

const isIpAddress = (text: string): boolean => /^[\d.:]+$/.test(text);

/** A certificate can't name an address, so edge servers have names made of theirs. */
const edgeHost = (ip: string, domain: string): string => `${ip.replace(/\D/g, '-')}.edge.${domain}`;

function warnOfName(host: string): void {
  logger.info(`Cannot recognized as IP address ${host}. Used As Host instead`);
}

/** The name by which a server's certificate knows it. */
export function certifiedHost(server: string): string {
  if (isIpAddress(server)) return edgeHost(server, edgeDomains().primary);
  warnOfName(server);
  return server;
}

/** "host:port" of each gateway. The names alternate between both domains, so that one may fail. */
export function gatewayAddresses(servers: { ip: string; port: number }[], askedAt: string): string[] {
  const { primary, secondary } = edgeDomains();
  const domains = askedAt.includes(secondary) ? [secondary, primary] : [primary, secondary];
  return servers.map(({ ip, port }, at) => {
    if (isIpAddress(ip)) return `${edgeHost(ip, domains[at % 2] ?? primary)}:${port}`;
    warnOfName(ip);
    return `${ip}:${port}`;
  });
}

export function toEdgeAddress(server: { address?: string; tcp?: number }): string {
  const { address, tcp } = server;
  if (!address || !tcp)
    throw new OrvanaRTCError(
      ErrorCode.UNEXPECTED_RESPONSE,
      `Invalid address format ${JSON.stringify(server)}`,
    );
  if (isIpAddress(address)) return edgeHost(address, edgeDomains().primary);
  warnOfName(address);
  return `${address}:${tcp}`;
}
