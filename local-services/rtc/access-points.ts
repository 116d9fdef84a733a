/*
 * Tells a media client where to connect, and with what ticket. Requests to the first path are told
 * apart by the action in the query, and by service_name where no action matches; the second path
 * goes straight to the proxy. Both share one CloudProxy. Worker allocations travel as JSON text
 * inside json_body, so they are parsed on the way in and wrapped on the way out.
 */
import type { ChooseServerReply } from '../../src/wire/rtc';
import { WorkerService } from '../../src/wire/rtc-workers';
import type { Host } from '../host';
import { Bare, type Call, type Router } from '../http';
import { textIn } from '../plain';
import type { Channels } from './channels';
import { entrance, hostName, numberOf } from './entrance';
import { CloudProxy } from './proxy/cloud-proxy';
import { parseRecord } from './request';
import { allocateWorker } from './workers/allocation';

function chooseServer(host: Host, channels: Channels, body: Call['body']): Partial<ChooseServerReply> {
  const entered = entrance(host, channels, body);
  // A refused entrance is itself the reply, code and all, and no ticket is signed.
  if ('code' in entered) return entered;
  const { channel, uid, expires } = entered;
  const cid = numberOf(channel);
  // The ticket lasts as long as the entrance. Milliseconds become whole seconds, rounded up:
  // 90,500 left gives 91.
  const ticket = host.tokens.sign('ticket', { channel, uid, cid }, Math.ceil((expires - host.now()) / 1000));
  const { publicHost, port } = host.settings;
  return {
    code: 0,
    uid,
    cid,
    addresses: [{ ip: hostName(publicHost), port, ticket }],
    detail: { 8: '1', 1: '127.0.0.1', 502: '127.0.0.1' },
  };
}

/** Allocations are asked and answered in a record of their own, as text. */
const wrapped = (answer: object) => ({ code: 0, json_body: JSON.stringify(answer) });

export function accessPoints(router: Router, host: Host, channels: Channels): void {
  const proxy = new CloudProxy(host, channels);
  const answer = ({ query, body }: Call): object => {
    const inner = parseRecord(body.json_body) ?? {};
    switch (query.get('action')) {
      case 'wrtc_gateway':
        return chooseServer(host, channels, body);
      case 'config':
        return {};
      case 'stringuid':
        return { code: 0, uid: numberOf(textIn(body.string_uid)) };
      case 'uap':
        return wrapped(allocateWorker(host, channels, body.service_name, inner));
      default:
        return body.service_name === WorkerService.proxy
          ? wrapped(proxy.workerManagers(inner))
          : proxy.mediaRelays(body);
    }
  };
  router.on('POST', '/api/v1', (call) => new Bare(answer(call)));
  router.on('POST', '/v2/machine', ({ body }) => new Bare(proxy.machine(body)));
}
