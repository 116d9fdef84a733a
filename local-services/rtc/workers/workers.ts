import { RelayStatus, WorkerCode } from '../../../src/wire/rtc-workers';
import type { Host } from '../../host';
import { Refusal } from '../../http';
import type { Payer } from '../../limits/costs';
import type { Channels, Presence } from '../channels';
import type { Line } from '../line';
import { isRecord, type Message } from '../request';
import { RelayWorker } from './relay-worker';

/** A socket that closes with one of these was closed on purpose. */
const GOOD_BYES = [1000, 1001, 1005];

const NO_STREAMING = 'live streaming is not offered here: these services reach no CDN';

interface Visitor {
  channel: string;
  /** Who has none came for live streaming. */
  relay?: { key: string; worker: RelayWorker; payer: Payer };
}

/** The sockets that came for a worker and not for the gateway. */
export class Workers {
  private readonly visitors = new Map<Line, Visitor>();
  /** By channel and uid of the user whose page steers it. */
  private readonly relays = new Map<string, RelayWorker>();

  constructor(
    private readonly host: Host,
    private readonly channels: Channels,
  ) {}

  /** False when the frame is not for a worker. */
  take(line: Line, frame: Message): boolean {
    const visitor = this.visitors.get(line);
    if (visitor) this.receive(line, visitor, frame);
    else if (frame.command === 'authorize') this.greet(line, frame);
    else return false;
    return true;
  }

  /** A relay goes on for a while without its page, as the page's own media does. */
  lose(line: Line, closeCode: number): void {
    const { relay } = this.visitors.get(line) ?? {};
    this.visitors.delete(line);
    if (relay?.worker.line !== line) return;
    relay.worker.line = null;
    if (GOOD_BYES.includes(closeCode)) return this.end(relay.key);
    relay.worker.grace = setTimeout(() => this.end(relay.key), this.host.settings.graceSeconds * 1000);
  }

  linesOf(channel: string): Line[] {
    return [...this.visitors].flatMap(([line, visitor]) => (visitor.channel === channel ? [line] : []));
  }

  reset(): void {
    for (const key of this.relays.keys()) this.end(key);
    for (const line of this.visitors.keys()) line.drop();
    this.visitors.clear();
  }

  private greet(line: Line, { workerToken, cname }: Message): void {
    const opened = this.host.tokens.open('worker', workerToken);
    if ('error' in opened || opened.claims.channel !== cname)
      return void line.send({ code: WorkerCode.notAuthorized, reason: 'no valid worker token' });
    const { channel, relayFor } = opened.claims;
    const relay = relayFor === undefined ? undefined : this.attach(line, { channel, uid: relayFor });
    this.visitors.set(line, { channel, relay });
    // Anybody gets a token for live streaming, so only a relay's says who this is.
    if (relay) line.trust(relay.payer);
    line.send({ code: WorkerCode.ok });
  }

  private attach(line: Line, owner: Presence): Visitor['relay'] {
    const key = `${owner.uid} ${owner.channel}`;
    const worker = this.relays.get(key) ?? new RelayWorker(this.host, this.channels);
    this.relays.set(key, worker);
    clearTimeout(worker.grace);
    worker.line = line;
    return { key, worker, payer: this.channels.payerOf(owner) };
  }

  private end(key: string): void {
    const worker = this.relays.get(key);
    this.relays.delete(key);
    clearTimeout(worker?.grace);
    worker?.stop();
  }

  private receive(line: Line, visitor: Visitor, { requestId, clientRequest, sid }: Message): void {
    if (visitor.relay?.payer.debt) return line.drop();
    const request = isRecord(clientRequest) ? clientRequest : {};
    const command = typeof request.command === 'string' ? request.command : '';
    const id = typeof requestId === 'number' ? requestId : 0;
    const answer = (fields: object) => line.send({ requestId: id, serverResponse: { command }, ...fields });
    const respond = () => {
      try {
        const status = workerOf(line, visitor).handle(request, sid);
        answer({ code: WorkerCode.ok });
        if (status) line.send({ code: WorkerCode.ok, serverStatus: { command: status } });
      } catch (error) {
        answer(this.refusal(command, error));
      }
    };
    this.host.control.answer(`worker ${command}`, respond, ({ body }) => answer(body ?? {}));
  }

  private refusal(command: string, error: unknown): object {
    if (!(error instanceof Refusal)) {
      this.host.log('a worker failed', error);
      return { code: WorkerCode.failed, reason: 'The service failed' };
    }
    // Pages know a destination that stays shut by the name of its status.
    const step = command === 'SetDestChannel' ? RelayStatus.destinations : command;
    return { code: error.code, reason: error.message, serverResponse: { command: step } };
  }
}

/** No task of live streaming is ever confirmed, unless a test stages the answer. */
function workerOf(line: Line, { relay }: Visitor): RelayWorker {
  if (!relay) throw new Refusal(WorkerCode.notOffered, NO_STREAMING);
  if (relay.worker.line !== line) throw new Refusal(WorkerCode.conflict, 'another page steers this relay');
  return relay.worker;
}
