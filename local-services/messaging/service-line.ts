import { randomBytes } from 'node:crypto';
import { MessageKind, SERVICE_ACCOUNT, encodePacket } from '../../src/wire/rtm';

const INSTANCE = randomBytes(8).readBigUInt64BE();

let dialogues = 0n;

/** What the service says to one channel or one user, numbered so that a client can drop doubles. */
export class ServiceLine {
  private readonly dialogue = ++dialogues;
  private sequence = 0n;

  constructor(
    private readonly dst: string,
    private readonly toPeer: boolean,
  ) {}

  packet(text: string, now: number): Uint8Array {
    return encodePacket('Message', {
      dialogue: this.dialogue,
      sequence: ++this.sequence,
      instance: INSTANCE,
      src: SERVICE_ACCOUNT,
      dst: this.dst,
      toPeer: this.toPeer,
      kind: MessageKind.TEXT,
      payload: Buffer.from(text),
      ms: BigInt(now),
    });
  }
}
