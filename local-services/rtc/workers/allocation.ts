/*
 * Answers a page that asks where to find a worker, with this host's address and a signed worker
 * token. `Workers` opens that token later: a `relayFor` claim attaches the socket to a relay, and
 * without one it counts as live streaming.
 */
import { ServerErrorCode } from '../../../src/wire/rtc';
import { WorkerCode, WorkerService } from '../../../src/wire/rtc-workers';
import type { Host } from '../../host';
import { textIn } from '../../plain';
import type { Claims } from '../../tokens';
import type { Channels } from '../channels';
import { entrance, hostName } from '../entrance';
import type { Message } from '../request';

/**
 * Typed as unknown so that `includes` accepts the unchecked `service`.
 */
const STREAMING: unknown[] = [WorkerService.raw, WorkerService.transcode, WorkerService.inject];

function granted({ settings, tokens }: Host, claims: Claims['worker']) {
  const server = { address: hostName(settings.publicHost), wss: settings.port, tcp: settings.port };
  return { code: WorkerCode.ok, servers: [server], workerToken: tokens.sign('worker', claims), vid: 1 };
}

/** A request for live streaming brings no token. It needs none: that worker does nothing for anybody. */
export function allocateWorker(host: Host, channels: Channels, service: unknown, request: Message): object {
  if (STREAMING.includes(service)) return granted(host, { channel: textIn(request.cname) });
  if (service !== WorkerService.relay) return { code: WorkerCode.notFound, reason: 'no such service' };
  // `key` comes after the spread, so the request's `token` replaces any `key` it brought.
  const entered = entrance(host, channels, { ...request, key: request.token });
  if ('code' in entered) return { code: WorkerCode.notAuthorized, reason: ServerErrorCode[entered.code] };
  // Signs the channel and uid that `entrance` returned, not the request's own fields.
  return granted(host, { channel: entered.channel, relayFor: entered.uid });
}
