import { ServerErrorCode } from '../../../src/wire/rtc';
import { WorkerCode } from '../../../src/wire/rtc-workers';
import type { Host } from '../../host';
import { textIn } from '../../plain';
import type { Channels } from '../channels';
import { entrance, hostName } from '../entrance';
import type { Message } from '../request';

/** A page asks the worker manager right after the app center; older sessions give way. */
const KEPT_SESSIONS = 1000;
const SESSION_ID = /^[\dA-F]{32}$/;

/**
 * Tells pages behind a firewall where the TURN server of this machine is. That server is a program of
 * its own; without one there is no proxy, and pages are told so in a way that ends their asking.
 */
export class CloudProxy {
  /** Sessions that have shown a token. The worker manager is shown none, and it gives out the account. */
  private readonly admitted = new Set<string>();

  constructor(
    private readonly host: Host,
    private readonly channels: Channels,
  ) {}

  /** The proxy's access point. */
  mediaRelays(request: Message): object {
    const { turn, publicHost } = this.host.settings;
    if (!turn) return { code: ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE };
    const entered = entrance(this.host, this.channels, request);
    return 'code' in entered ? entered : { code: 0, addresses: [{ ip: publicHost, port: turn.port }] };
  }

  /** The app center. It refuses with an empty list: after any other code a page would ask for ever. */
  workerManagers(request: Message): object {
    const { turn, publicHost, port } = this.host.settings;
    const none = (reason: string) => ({ code: WorkerCode.ok, reason, servers: [] });
    if (!turn) return none('there is no TURN server (TURN_PORT)');
    const entered = entrance(this.host, this.channels, { ...request, key: request.token });
    if ('code' in entered) return none(ServerErrorCode[entered.code]);
    this.admit(textIn(request.sid));
    return { code: WorkerCode.ok, servers: [{ address: hostName(publicHost), tcp: port }] };
  }

  /** The worker manager. */
  machine({ sid }: Message): object {
    const { turn } = this.host.settings;
    if (!turn || !this.admitted.has(textIn(sid))) return { code: WorkerCode.notAuthorized };
    const { port, username, password } = turn;
    return { code: WorkerCode.ok, serverResponse: { tcpport: port, udpport: port, username, password } };
  }

  private admit(sid: string): void {
    if (SESSION_ID.test(sid)) this.admitted.add(sid);
    if (this.admitted.size > KEPT_SESSIONS) this.admitted.delete(this.admitted.values().next().value!);
  }
}
