/*
 * Carries a page's socket from its first frame to its close. A frame passes the checks of debt and
 * size, may go to the workers while the socket has no seat, and otherwise becomes a request that a
 * handler answers or a refusal ends. `places` ties each line to its seat: JOIN and REJOIN set it,
 * the close clears it, and the seat itself then lives on for a time of grace.
 */
import type { WebSocket } from 'ws';
import { ServerErrorCode, type RequestFrame } from '../../src/wire/rtc';
import type { Host } from '../host';
import { Refusal } from '../http';
import { MAX_DEBT_MS } from '../limits/costs';
import { onFrames } from '../limits/sockets';
import type { Channels } from './channels';
import { join, rejoin, type Place } from './joining';
import { Line } from './line';
import { parseRecord, requestOf, type Reply } from './request';
import { bringsOffer, handlerOf } from './requests';
import type { Workers } from './workers/workers';

/** Far more than the longest offer. */
const MAX_FRAME_BYTES = 200_000;

/** The sockets of all pages: what they ask is answered here. */
export class Gateway {
  /**
   * Null while the socket is open without a seat. An entry may outlive its seat, so `handle`
   * compares it with the one the channel has now.
   */
  private readonly places = new Map<Line, Place | null>();

  constructor(
    private readonly host: Host,
    private readonly channels: Channels,
    private readonly workers: Workers,
  ) {}

  accept(socket: WebSocket, isProxied: boolean): void {
    const line = new Line(socket, isProxied);
    this.places.set(line, null);
    onFrames(socket, (data) => {
      const debt = this.places.get(line)?.seat.payer.debt ?? 0;
      if (debt > MAX_DEBT_MS) line.drop();
      else this.receive(line, data);
    });
    socket.once('close', (code) => {
      this.lose(line);
      this.workers.lose(line, code);
    });
  }

  private receive(line: Line, data: Buffer): void {
    if (!line.admits(Math.min(data.length, MAX_FRAME_BYTES))) return;
    const frame = data.length > MAX_FRAME_BYTES ? null : parseRecord(data);
    if (frame) this.host.control.note('rtc', frame);
    if (frame && !this.places.get(line) && this.workers.take(line, frame)) return;
    const request = frame && requestOf(frame);
    // Statistics and ping times have no number and want no answer.
    if (frame && !request && frame._id === undefined) return;
    if (!request) return line.refuse('', ServerErrorCode.ERR_NOT_SUPPORTED_MESSAGE, 'Not a request');
    this.host.control.answer(
      `rtc ${request._type}`,
      () => void this.respond(line, request),
      ({ result, body }) =>
        line.send({ _id: request._id, _result: result ?? 'success', _message: body ?? {} }),
    );
  }

  private async respond(line: Line, request: RequestFrame): Promise<void> {
    try {
      const reply = await this.handle(line, request);
      // A JOIN or REJOIN without a reply has already dropped the socket or pushed a ban.
      if (!reply) return;
      const length = line.answer(request._id, reply.message);
      // Looked up only now, because a JOIN got its place during `handle` and so pays for its own
      // answer.
      this.places.get(line)?.seat.payer.payForFrame(length);
      // Runs once the answer is sent, so a page has the reply to its JOIN before it is introduced.
      reply.after?.();
    } catch (error) {
      if (error instanceof Refusal) return line.refuse(request._id, error.code, error.message);
      this.host.log(`RTC ${request._type} failed`, error);
      line.refuse(request._id, ServerErrorCode.ERR_INTERNAL_ERROR, 'The service failed');
    }
  }

  private handle(line: Line, { _type, _message }: RequestFrame): Reply | null | Promise<Reply> {
    const place = this.places.get(line);
    if (place?.seat.payer.debt) throw new Refusal(ServerErrorCode.K_SERVICE_TOO_HEAVY, 'Too many requests');
    if (bringsOffer(_type)) place?.seat.payer.payForOpening();
    if (_type === 'JOIN' || _type === 'REJOIN') {
      const joined = (_type === 'JOIN' ? join : rejoin)(this.host, this.channels, line, _message);
      if (joined) this.sit(line, joined.place);
      return joined && joined.reply;
    }
    // A page that was thrown out, replaced or has left may still hold its socket.
    if (!place || place.channel.seats.get(place.seat.uid) !== place.seat)
      throw new Refusal(ServerErrorCode.ERR_NOT_JOINED, 'Not in a channel');
    return handlerOf(_type)(place.channel, place.seat, _message);
  }

  private sit(line: Line, place: Place): void {
    // One socket holds one seat.
    this.lose(line);
    // Must follow `lose`: when a page rejoins its own seat on the same socket, `lose` has just
    // started the grace timer of that very seat, which would otherwise throw it out later.
    place.seat.cancel('grace');
    place.seat.line = line;
    this.places.set(line, place);
    line.trust(place.seat.payer);
  }

  /** Media goes on while the socket is away; the others hear nothing of it. */
  private lose(line: Line): void {
    const place = this.places.get(line);
    this.places.delete(line);
    // After a REJOIN on a newer socket the seat has another line, so the late close of the old one
    // must not touch it.
    if (!place || place.seat.line !== line) return;
    const { channel, seat } = place;
    seat.line = null;
    seat.later('grace', this.host.settings.graceSeconds * 1000, () => channel.leave(seat, 'TIMEOUT'));
  }
}
