import { createSocket, type RemoteInfo, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';
import type { Person } from './browser';

declare global {
  // eslint-disable-next-line no-var
  var detourTo: (port: number) => Promise<number>;
}

/** Runs in the page: it reaches every port of the gateway by way of another. */
function takeDetours(): void {
  const { prototype } = RTCPeerConnection;
  type CreateOffer = (options?: object) => Promise<RTCSessionDescriptionInit>;
  const createOffer = Reflect.get(prototype, 'createOffer') as CreateOffer;
  type TakeAnswer = (description: RTCSessionDescriptionInit) => Promise<void>;
  const setRemoteDescription = Reflect.get(prototype, 'setRemoteDescription') as TakeAnswer;
  const detours = new Map<string, Promise<number>>();
  const lead = async (line: string): Promise<string> => {
    const [, start, port = '', end] = /^(a=candidate:(?:\S+ ){5})(\d+)(.*)$/.exec(line) ?? [];
    if (!port) return line;
    if (!detours.has(port)) detours.set(port, globalThis.detourTo(Number(port)));
    return `${start}${await detours.get(port)}${end}`;
  };
  const byDetours: TakeAnswer = async function (this: RTCPeerConnection, { type, sdp = '' }) {
    const lines = await Promise.all(sdp.split('\r\n').map(lead));
    return setRemoteDescription.call(this, { type, sdp: lines.join('\r\n') });
  };
  // The gateway must not find the direct way by itself.
  const withoutCandidates: CreateOffer = async function (this: RTCPeerConnection, options) {
    const { type, sdp = '' } = await createOffer.call(this, options);
    return { type, sdp: sdp.replaceAll(/a=(candidate:.*|end-of-candidates)\r\n/g, '') };
  };
  Object.assign(prototype, { createOffer: withoutCandidates, setRemoteDescription: byDetours });
}

/** All picture and sound of a person. Shut, it is a firewall that lets everything through but UDP. */
export class MediaLine {
  isShut = false;
  private readonly sockets: Socket[] = [];

  /** Holds from the next page that he opens. */
  static async of({ context }: Person): Promise<MediaLine> {
    const line = new MediaLine();
    onTestFinished(() => line.sockets.forEach((socket) => socket.close()));
    await context.exposeFunction('detourTo', (port: number) => line.lead(port));
    await context.addInitScript(takeDetours);
    return line;
  }

  /** Gives the port that stands for this one of the gateway. */
  private async lead(port: number): Promise<number> {
    const front = this.open();
    /** One for each address of the browser, for the gateway answers each. */
    const backs = new Map<string, Socket>();
    const backFor = (from: RemoteInfo): Socket => {
      const key = `${from.address}:${from.port}`;
      const back = backs.get(key) ?? this.open();
      if (!backs.has(key)) back.on('message', (answer) => this.pass(answer, front, from));
      backs.set(key, back);
      return back;
    };
    front.on('message', (packet, from) => this.pass(packet, backFor(from), { address: '127.0.0.1', port }));
    front.bind(0);
    await once(front, 'listening');
    return front.address().port;
  }

  private pass(packet: Buffer, by: Socket, to: { address: string; port: number }): void {
    if (!this.isShut) by.send(packet, to.port, to.address);
  }

  private open(): Socket {
    const socket = createSocket('udp4');
    this.sockets.push(socket);
    return socket;
  }
}
