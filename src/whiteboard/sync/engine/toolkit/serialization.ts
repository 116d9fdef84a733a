import type { Image } from '../model-image';
import { pack, unpack, type Packing, type Unpacking } from '../packing';
import { writeSnapshot } from '../snapshot';

/** Values to the text that frames carry and back, without loss. */
class FrameSerializationImplement {
  private readonly packing: Packing | undefined;

  constructor(
    numberOf: Packing['row'] | undefined,
    private readonly objectWith: Unpacking | undefined,
  ) {
    this.packing = numberOf && { row: numberOf };
  }

  serialize(value: unknown): string {
    return JSON.stringify(pack(value, this.packing));
  }

  deserialize(text: string): unknown {
    return unpack(JSON.parse(text), this.objectWith);
  }
}

/** Synced objects travel as the numbers that the two functions agree on. Without them they are refused. */
export const createFrameSerialization = (numberOf?: Packing['row'], objectWith?: Unpacking) =>
  new FrameSerializationImplement(numberOf, objectWith);

interface TakenSnapshot {
  /** The prefix and the frame's number: a key to keep it under. */
  name: string;
  /** The frame after which it stands, and that frame's time. */
  f: number;
  ts: number;
  /** Its JSON. The pieces may be read at leisure: what happens to the image later is not in them. */
  pieces: Iterable<string>;
}

class SnapshotManagerImplement {
  constructor(
    private readonly prefix: string,
    private readonly source: Image,
  ) {}

  /** Of the confirmed state, without the own actions that wait. */
  take(): TakenSnapshot {
    const { frameId: f, timestamp: ts } = this.source;
    return { name: `${this.prefix}${f}`, f, ts, pieces: writeSnapshot(this.source.capture()) };
  }
}

export const createSnapshotManager = (source: Image, prefix = '') =>
  new SnapshotManagerImplement(prefix, source);
