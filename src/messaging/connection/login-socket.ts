import { filter, from, map, Observable, Subject, switchMap } from 'rxjs';
import { webSocketClass } from '../../base/web-socket';
import {
  decodePacket,
  encodePacket,
  type RtmPacketName,
  type RtmPackets,
  type RtmPacket,
} from '../../wire/rtm';

/** One socket of the connection. `env` is the number of its slot. */
export class LoginSocket {
  private readonly received = new Subject<RtmPacket>();
  readonly packets$: Observable<RtmPacket> = this.received;
  /** Settles once the socket is closed for good. */
  readonly closed: Promise<void>;

  constructor(
    private readonly socket: WebSocket,
    readonly env: number,
  ) {
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('message', (event: MessageEvent) => this.receive(event.data));
    // Every failure is followed by "close"; in Node an error that nobody hears ends the process.
    socket.addEventListener('error', () => {});
    this.closed = new Promise((resolve) => {
      socket.addEventListener('close', () => {
        this.received.complete();
        resolve();
      });
    });
  }

  sendPacket<N extends RtmPacketName>(name: N, fields: Partial<RtmPackets[N]>): void {
    if (this.socket.readyState !== this.socket.OPEN) return;
    this.socket.send(encodePacket(name, fields) as Uint8Array<ArrayBuffer>);
  }

  fromReceived<N extends RtmPacketName>(name: N): Observable<RtmPackets[N]> {
    return this.received.pipe(
      filter((packet) => packet.name === name),
      map((packet) => packet.body as RtmPackets[N]),
    );
  }

  /** Sends a packet and gives the packets of the other name, so that no answer can be missed. */
  exchange$<Q extends RtmPacketName, A extends RtmPacketName>(
    name: Q,
    fields: Partial<RtmPackets[Q]>,
    answer: A,
  ): Observable<RtmPackets[A]> {
    return new Observable((subscriber) => {
      subscriber.add(this.fromReceived(answer).subscribe(subscriber));
      this.sendPacket(name, fields);
    });
  }

  /** A frame that is no packet of ours is skipped: a newer service may send more than this client knows. */
  private receive(data: unknown): void {
    let packet: RtmPacket;
    try {
      packet = decodePacket(new Uint8Array(data as ArrayBuffer));
    } catch {
      return;
    }
    this.received.next(packet);
  }
}

/** Gives the socket when it is open, fails when it is lost, closes it when nobody listens any more. */
export const openSocket$ = (address: string, env: number): Observable<LoginSocket> =>
  from(webSocketClass()).pipe(
    switchMap(
      (Socket) =>
        new Observable<LoginSocket>((subscriber) => {
          const socket = new Socket(address);
          const login = new LoginSocket(socket, env);
          socket.addEventListener('open', () => subscriber.next(login));
          socket.addEventListener('close', () => subscriber.error(new Error('The socket is closed')));
          return () => socket.close();
        }),
    ),
  );
