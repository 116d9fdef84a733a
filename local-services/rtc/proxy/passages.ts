import { ReplyCode } from '../../../src/wire/rest';
import { isLoopback } from '../../../src/wire/scheme';
import { Refusal, type Call, type Router } from '../../http';
import type { Settings } from '../../settings';

/**
 * The ways through the proxy. Each names where it wants to go, and only these very services are ever
 * meant: nothing is fetched, the call is handed to the route that it names.
 */

export const SOCKET_PASSAGE = '/ws/';

const REPORT_PATHS = ['/events/messages', '/events/proto-raws'];

/** `address` is a host, with or without a port. */
function isOwn({ publicHost, port }: Settings, address: string): boolean {
  if (!URL.canParse(`any://${address}`) || !URL.canParse(`http://${address}`)) return false;
  const { hostname } = new URL(`http://${address}`);
  const named = new URL(`any://${address}`).port;
  const isHere = hostname === publicHost.toLowerCase() || (isLoopback(publicHost) && isLoopback(hostname));
  return isHere && (!named || Number(named) === port);
}

export const leadsToGateway = (settings: Settings, query: URLSearchParams): boolean =>
  isOwn(settings, `${query.get('h')}:${query.get('p')}`);

export function passages(router: Router, settings: Settings): void {
  const pass = (call: Call, address: string | null | undefined, path: string, allowed: string[]) => {
    if (!address || !isOwn(settings, address) || !allowed.includes(path))
      throw new Refusal(ReplyCode.notAllowed, 'The proxy leads to these services only');
    return router.handOver(path, call);
  };
  const toAccessPoint = (call: Call) => {
    const [, address, path = '', own] = /^([^/]*)([^?]*)\??(.*)$/s.exec(call.query.get('url') ?? '') ?? [];
    // The action stands in the access point's own address, or behind the whole.
    const query = own ? new URLSearchParams(own) : call.query;
    return pass({ ...call, query }, address, path, ['/api/v1']);
  };
  const toReports = (call: Call) => pass(call, call.query.get('h'), call.query.get('d') ?? '', REPORT_PATHS);
  const toLogs = (call: Call) => pass(call, call.query.get('h'), `/${call.query.get('d')}`, ['/upload/v1']);
  router.on('POST', '/ap/', toAccessPoint);
  router.on('POST', '/rs/', toReports, 'bytes');
  router.on('POST', '/ls/', toLogs, 'bytes');
}
