import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { vi } from 'vitest';
import { WebSocketServer, type WebSocket } from 'ws';
import {
  type AccessReply,
  decodePacket,
  encodePacket,
  type RtmPacket,
  type RtmPacketName,
  type RtmPackets,
} from '../../wire/rtm';
import type { RtmClient } from '../client';

/** How long a test waits for something that should come at once, in turns of the event loop. */
const PATIENCE_TURNS = 50_000;

const nextTurn = () => new Promise<void>((resolve) => setImmediate(resolve));

/** Looks at the condition on every turn of the event loop: works with a stopped clock, too. */
export async function until(isSo: () => boolean): Promise<void> {
  for (let turn = 0; !isSo(); turn++) {
    if (turn > PATIENCE_TURNS) throw new Error(`waited in vain: ${isSo.toString()}`);
    await nextTurn();
  }
}

/** Stops the client's clock, not the network's: all waits of the client are intervals. */
export const stopClock = () =>
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] });

/** Resolves when the client's login has reached both slots. */
export const bothSlots = (client: RtmClient) => until(() => client.session?.getLoginSockets().length === 2);

/** What a promise fails with, heard from the start: the failure may come while the test waits elsewhere. */
export const failureOf = (promise: Promise<unknown>): Promise<unknown> =>
  promise.then(
    () => 'no failure',
    (error: unknown) => error,
  );

/** One socket of the client, as the service sees it. */
export class ScriptedSocket {
  readonly packets: RtmPacket[] = [];
  env = -1;
  isOpen = true;

  constructor(private readonly socket: WebSocket) {
    socket.on('close', () => (this.isOpen = false));
  }

  send<N extends RtmPacketName>(name: N, fields: Partial<RtmPackets[N]>): void {
    this.socket.send(encodePacket(name, fields));
  }

  received<N extends RtmPacketName>(name: N): RtmPackets[N][] {
    return this.packets.filter((packet) => packet.name === name).map(({ body }) => body as RtmPackets[N]);
  }

  /** As a pulled cable does: without a goodbye. */
  cut(): void {
    this.socket.terminate();
  }
}

type Answer = (packet: RtmPacket, socket: ScriptedSocket) => void;

/** A messaging service that does what the test says, and answers properly where it says nothing. */
export class ScriptedService {
  /** All sockets that ever logged in, the newest last. */
  readonly sockets: ScriptedSocket[] = [];
  readonly accesses: Record<string, unknown>[] = [];
  readonly reports: { name: string; fields: Record<string, unknown> }[] = [];
  access: () => Partial<AccessReply> | Promise<Partial<AccessReply>> = () => ({});
  private readonly answers = new Map<RtmPacketName, Answer>();
  private readonly server: Server;

  private constructor() {
    this.server = createServer((request, response) => void this.serve(request, response));
    new WebSocketServer({ server: this.server }).on('connection', (socket) => this.accept(socket));
  }

  static async start(): Promise<ScriptedService> {
    const service = new ScriptedService();
    await new Promise<void>((resolve) => service.server.listen(0, '127.0.0.1', resolve));
    globalThis.LOCAL_SERVICES = { host: '127.0.0.1', port: service.port };
    return service;
  }

  close(): void {
    for (const socket of this.sockets) socket.cut();
    this.server.close();
    this.server.closeAllConnections();
  }

  /** Replaces the answer to a packet; without a function there is none. */
  on(name: RtmPacketName, answer: Answer = () => {}): void {
    this.answers.set(name, answer);
  }

  get open(): ScriptedSocket[] {
    return this.sockets.filter((socket) => socket.isOpen);
  }

  /** The open socket of a slot. */
  slot(env: number): ScriptedSocket {
    return this.open.findLast((socket) => socket.env === env)!;
  }

  private get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const body = JSON.parse(Buffer.concat(chunks).toString());
    if (request.url === '/rtm/events') this.reports.push(body);
    else this.accesses.push(body);
    const edge = `ws://127.0.0.1:${this.port}`;
    const access = { code: 0, ticket: 't', edges: [edge, edge], isAreaCN: false };
    const reply = request.url === '/rtm/events' ? {} : { ...access, ...(await this.access()) };
    response.end(JSON.stringify(reply));
  }

  private accept(raw: WebSocket): void {
    const socket = new ScriptedSocket(raw);
    raw.on('message', (data: Buffer) => {
      const packet = decodePacket(data);
      socket.packets.push(packet);
      if (packet.name === 'UserLogin') {
        socket.env = packet.body.env;
        this.sockets.push(socket);
      }
      (this.answers.get(packet.name) ?? answer)(packet, socket);
    });
  }
}

function answer({ name, body }: RtmPacket, socket: ScriptedSocket): void {
  if (name === 'UserLogin') socket.send('UserLoginRet', {});
  if (name === 'Ping') socket.send('Pong', {});
  if (name === 'GroupEnter') socket.send('GroupReply', { seq: body.seq });
  if (name === 'Message') {
    const { dialogue, sequence, instance } = body;
    socket.send('Ack', { dialogue, sequence, instance });
  }
}
