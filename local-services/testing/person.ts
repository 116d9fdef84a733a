import { WebSocket } from 'ws';
import { Role, RoomType, sceneRole, type Envelope } from '../../src/wire/rest';
import type { EduChannelMessage } from '../../src/wire/room';
import {
  decodePacket,
  encodePacket,
  type AccessReply,
  type RtmPacket,
  type RtmPacketName,
  type RtmPackets,
} from '../../src/wire/rtm';
import type { Running } from '../main';

interface Entry {
  user: { streamUuid: string; userToken: string; rtcToken: string };
}

/** How long a test waits for something that should come at once. */
const PATIENCE_MS = 3000;

/** Somebody in a class, without a browser: plain REST calls and one messaging socket. */
export class Person {
  readonly uuid: string;
  rtmToken: string;
  streamUuid = '';
  /** Numbered room messages as they came. */
  readonly heard: EduChannelMessage<Record<string, unknown>>[] = [];
  readonly packets: RtmPacket[] = [];
  socket: WebSocket | undefined;
  patienceMs = PATIENCE_MS;
  private userToken = '';
  private waiting: (() => void)[] = [];

  constructor(
    readonly services: Pick<Running, 'address' | 'host'>,
    readonly name: string,
    readonly room = 'math4',
    readonly role: Role = Role.student,
    readonly roomType: RoomType = RoomType.smallClass,
    readonly instance = BigInt(Math.floor(Math.random() * 1e15)),
  ) {
    this.uuid = `${name}${role}`;
    this.rtmToken = services.host.tokens.sign('rtm', { user: this.uuid });
  }

  /** The paths that a page uses, from "edu" or "scene" on. */
  async call<T = Record<string, unknown>>(method: string, path: string, body?: object): Promise<Envelope<T>> {
    const { address, host } = this.services;
    const [api, ...rest] = path.split('/');
    const url = `${address}/cn/${api}/apps/${host.settings.appId}/${rest.join('/')}`;
    const token = api === 'edu' ? '' : this.userToken;
    const headers = { 'x-orvana-token': this.rtmToken, 'x-orvana-uid': this.uuid, token };
    const reply = await fetch(url, { method, headers, body: body && JSON.stringify(body) });
    return (await reply.json()) as Envelope<T>;
  }

  /** A call below the room of the education API. */
  edu(method: string, path: string, body?: object): Promise<Envelope> {
    return this.call(method, `edu/v2/rooms/${encodeURIComponent(this.room)}/${path}`, body);
  }

  stream(
    method: string,
    owner: Person,
    stream: string,
    body?: object,
  ): Promise<Envelope<Record<string, unknown>>> {
    return this.call(
      method,
      this.scenePath(`users/${encodeURIComponent(owner.uuid)}/streams/${stream}`),
      body,
    );
  }

  scenePath(path: string): string {
    return `scene/v1/rooms/${encodeURIComponent(this.room)}/${path}`;
  }

  checkIn(more: object = {}): Promise<Envelope> {
    const { role, roomType } = this;
    const body = { roomName: 'math', userName: this.name, role, roomType, boardRegion: 'cn-hz', ...more };
    return this.edu('PUT', `users/${encodeURIComponent(this.uuid)}`, body);
  }

  async enter(): Promise<Envelope<Entry>> {
    const body = { userName: this.name, role: sceneRole(this.role, this.roomType), streamUuid: '0' };
    const path = this.scenePath(`users/${encodeURIComponent(this.uuid)}/entry`);
    const reply = await this.call<Entry>('POST', path, body);
    if (reply.code === 0) {
      this.streamUuid = reply.data.user.streamUuid;
      this.userToken = reply.data.user.userToken;
    }
    return reply;
  }

  /** Asks the access point and logs in; resolves with the code of the login. */
  async connect(slot = 0): Promise<number> {
    const { address, host } = this.services;
    const { appId } = host.settings;
    const ask = {
      appId,
      uid: this.uuid,
      token: this.rtmToken,
      area: ['GLOB'],
      instance: String(this.instance),
    };
    const access = await fetch(`${address}/rtm/access`, { method: 'POST', body: JSON.stringify(ask) });
    const { edges, ticket } = (await access.json()) as AccessReply;
    const socket = new WebSocket(edges[slot]!);
    this.socket = socket;
    socket.on('message', (data: Buffer) => this.take(decodePacket(data)));
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
    const login = { appId, account: this.uuid, ticket, instance: this.instance, env: slot };
    return (await this.ask('UserLogin', login, 'UserLoginRet')).code;
  }

  /** Sends a packet and waits for the next one of the given name. */
  async ask<N extends RtmPacketName, R extends RtmPacketName>(
    name: N,
    body: Partial<RtmPackets[N]>,
    reply: R,
  ): Promise<RtmPackets[R]> {
    const before = this.packets.length;
    this.socket!.send(encodePacket(name, body));
    const isReply = (packet: RtmPacket) => packet.name === reply;
    await this.until(() => this.packets.slice(before).some(isReply));
    return this.packets.slice(before).find(isReply)!.body as unknown as RtmPackets[R];
  }

  async enterChannel(channel = this.room): Promise<number> {
    return (await this.ask('GroupEnter', { account: channel, seq: 1n }, 'GroupReply')).code;
  }

  /** The whole way into the class. */
  async join(): Promise<this> {
    const codes = [(await this.checkIn()).code, await this.connect(), (await this.enter()).code];
    codes.push(await this.enterChannel());
    if (codes.some((code) => code !== 0)) throw new Error(`${this.uuid} can't join: ${codes.join(', ')}`);
    return this;
  }

  /** Resolves when `isSo`, looked at after each packet. */
  async until(isSo: () => boolean): Promise<void> {
    const deadline = Date.now() + this.patienceMs;
    while (!isSo()) {
      if (this.socket?.readyState === WebSocket.CLOSED) throw new Error(`${this.uuid}: the socket is closed`);
      if (Date.now() > deadline) throw new Error(`${this.uuid} waited in vain, ${isSo.toString()}`);
      await new Promise<void>((resolve) => {
        this.waiting.push(resolve);
        setTimeout(resolve, 50);
      });
    }
  }

  /** The numbered message `sequence`, when it has come. */
  async hear(sequence: number): Promise<EduChannelMessage<Record<string, unknown>>> {
    await this.until(() => this.heard.some((message) => message.sequence === sequence));
    return this.heard.find((message) => message.sequence === sequence)!;
  }

  private take(packet: RtmPacket): void {
    this.packets.push(packet);
    if (packet.name === 'Ping') this.socket?.send(encodePacket('Pong', {}));
    if (packet.name === 'Message' && packet.body.src === 'server' && !packet.body.toPeer)
      this.heard.push(JSON.parse(Buffer.from(packet.body.payload).toString()));
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}
