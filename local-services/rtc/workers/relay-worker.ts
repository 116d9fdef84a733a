import { ServerErrorCode } from '../../../src/wire/rtc';
import { RelayStatus, WorkerCode, type RelayFailure } from '../../../src/wire/rtc-workers';
import type { Host } from '../../host';
import { Refusal } from '../../http';
import { numberIn } from '../../plain';
import type { Channels } from '../channels';
import { entrance, type Admission } from '../entrance';
import type { Line } from '../line';
import type { Message } from '../request';
import { Relay } from './relay';

/** Each one is a seat that a whole channel may receive. */
const MAX_DESTINATIONS = 16;

/** What a page has said so far of the relay that it is going to start. */
interface Plan {
  admission?: Admission;
  uid?: number;
  destinations?: Admission[];
}

const outOfTurn = (what: string) => new Refusal(WorkerCode.notFound, `there is no ${what}`);

/** Sets up, changes and ends the one relay of one user, step by step as his page says. */
export class RelayWorker {
  /** Null while the page's socket is lost. */
  line: Line | null = null;
  /** Ends the worker unless the page comes back. */
  grace: NodeJS.Timeout | undefined;
  private plan: Plan = {};
  private relay: Relay | null = null;

  constructor(
    private readonly host: Host,
    private readonly channels: Channels,
  ) {}

  /** Throws a `Refusal`, or gives the status that follows the answer, if any. */
  handle(request: Message, sid: unknown): string | void {
    switch (request.command) {
      case 'StopPacketTransfer':
        this.stop();
        return RelayStatus.stopped;
      case 'SetSdkProfile':
        return;
      case 'SetSourceChannel':
        this.plan.admission = this.admit({ cname: request.channelName, key: request.token, sid });
        return RelayStatus.source;
      case 'SetSourceUserId':
        return this.setSourceUser(numberIn(request.uid));
      case 'SetDestChannel':
        this.plan.destinations = this.destinationsOf(request, sid);
        return RelayStatus.destinations;
      case 'StartPacketTransfer':
        return this.start();
      case 'UpdateDestChannel':
        return this.running().sendTo(this.destinationsOf(request, sid));
      case 'Reconnect':
        return void this.running();
      default:
        throw new Refusal(WorkerCode.malformed, 'no such command');
    }
  }

  stop(): void {
    this.relay?.stop();
    this.relay = null;
    this.plan = {};
  }

  private running(): Relay {
    if (!this.relay) throw outOfTurn('running relay');
    return this.relay;
  }

  /** 0 means the one whose token opened the source. */
  private setSourceUser(uid: number): void {
    if (!Number.isInteger(uid)) throw new Refusal(WorkerCode.malformed, 'uid is a number');
    this.plan.uid = uid || this.plan.admission?.uid;
  }

  private start(): void {
    const { admission, uid, destinations } = this.plan;
    if (!admission || !uid || !destinations) throw outOfTurn('source or destination');
    // Time has passed since the tokens were shown.
    for (const presence of [admission, ...destinations]) this.checkPresent(presence);
    this.stop();
    destinations.forEach((destination) => this.checkFree(destination));
    this.relay = new Relay(this.channels, { admission, uid }, (failure) => this.tellEnd(failure));
    this.relay.sendTo(destinations);
  }

  private destinationsOf({ channelName, uid, token }: Message, sid: unknown): Admission[] {
    const areLists = Array.isArray(channelName) && Array.isArray(uid) && Array.isArray(token);
    if (!areLists || !channelName.length || channelName.length > MAX_DESTINATIONS)
      throw new Refusal(WorkerCode.malformed, `a relay has 1 to ${MAX_DESTINATIONS} destinations`);
    const destinations = channelName.map((cname, at) =>
      this.admit({ cname, uid: uid[at], key: token[at], sid }),
    );
    destinations.forEach((destination) => this.checkFree(destination));
    return destinations;
  }

  private checkFree(destination: Admission): void {
    const seat = this.channels.find(destination.channel)?.seats.get(destination.uid);
    if (seat && !this.relay?.holds(seat))
      throw new Refusal(WorkerCode.conflict, `uid ${destination.uid} is in that channel already`);
  }

  private admit(asked: Message): Admission {
    const entered = entrance(this.host, this.channels, asked);
    if ('code' in entered) throw new Refusal(WorkerCode.notAuthorized, ServerErrorCode[entered.code]);
    this.checkPresent(entered);
    return entered;
  }

  private checkPresent(admission: Admission): void {
    if (this.channels.isOut(admission))
      throw new Refusal(WorkerCode.notAuthorized, 'that user was removed or has left');
  }

  private tellEnd(reason: RelayFailure): void {
    this.relay = null;
    this.line?.send({ reason, serverStatus: { command: RelayStatus.ended } });
  }
}
