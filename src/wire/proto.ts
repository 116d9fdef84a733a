/*
 * Reads a schema's text once into tables of messages and enums, then turns plain objects into
 * bytes and back by walking those tables. Writing follows the schema's fields and leaves out what
 * is absent or default. Reading first fills in the defaults and then overwrites them with what
 * arrives. Nested messages take the same path recursively.
 */
import { BinaryReader, BinaryWriter, WireType } from '@bufbuild/protobuf/wire';

/**
 * A codec for the subset of proto3 that the services speak, driven by the schema's own text.
 * It needs no generated code and runs under a strict content-security policy.
 * Every field of a decoded message is there: absent ones hold their proto3 default.
 */

type Scalar = 'string' | 'bytes' | 'bool' | 'uint32' | 'uint64' | 'int32' | 'int64' | 'double';

interface Field {
  no: number;
  name: string;
  type: string;
  repeated: boolean;
}

export type ProtoMessage = Record<string, unknown>;

/**
 * `empty` is a function so that each decoded message gets a byte array of its own. The 64-bit
 * types are bigints, as a number can't hold them exactly.
 */
const SCALARS: Record<Scalar, { wire: WireType; empty: () => unknown }> = {
  string: { wire: WireType.LengthDelimited, empty: () => '' },
  bytes: { wire: WireType.LengthDelimited, empty: () => new Uint8Array() },
  bool: { wire: WireType.Varint, empty: () => false },
  uint32: { wire: WireType.Varint, empty: () => 0 },
  uint64: { wire: WireType.Varint, empty: () => 0n },
  int32: { wire: WireType.Varint, empty: () => 0 },
  int64: { wire: WireType.Varint, empty: () => 0n },
  double: { wire: WireType.Bit64, empty: () => 0 },
};

/**
 * `hasOwn` keeps a type named like an inherited property, such as `constructor`, from passing as a
 * scalar.
 */
const isScalar = (type: string): type is Scalar => Object.hasOwn(SCALARS, type);

export class ProtoSchema {
  private readonly messages = new Map<string, Field[]>();
  private readonly enums = new Set<string>();

  constructor(text: string) {
    // Comments go first, or a brace in one could end a body early. A body ends at its first
    // closing brace, so definitions must stand side by side and not inside one another.
    const plain = text.replace(/\/\/.*$/gm, '');
    for (const [, kind, name, body] of plain.matchAll(/\b(message|enum)\s+(\w+)\s*\{([^}]*)\}/g)) {
      if (kind === 'enum') this.enums.add(name!);
      else this.messages.set(name!, readFields(body!));
    }
  }

  has(name: string): boolean {
    return this.messages.has(name);
  }

  encode(name: string, message: ProtoMessage): Uint8Array {
    const writer = new BinaryWriter();
    this.writeFields(writer, name, message);
    return writer.finish();
  }

  decode(name: string, bytes: Uint8Array): ProtoMessage {
    const fields = this.fieldsOf(name);
    const message: ProtoMessage = {};
    for (const field of fields) message[field.name] = field.repeated ? [] : this.emptyOf(field.type);
    const reader = new BinaryReader(bytes);
    while (reader.pos < reader.len) {
      const [no, wire] = reader.tag();
      const field = fields.find((f) => f.no === no);
      if (!field) {
        // A newer service may send fields that this schema doesn't know; their bytes have to be
        // passed over to reach the next tag.
        reader.skip(wire, no);
        continue;
      }
      // A single field that arrives twice keeps its last value.
      if (!field.repeated) message[field.name] = this.read(reader, field.type);
      else this.readRepeated(reader, field.type, wire, message[field.name] as unknown[]);
    }
    return message;
  }

  private fieldsOf(name: string): Field[] {
    const fields = this.messages.get(name);
    // Also reached through a field whose type is neither a scalar nor a known enum or message,
    // once such a field is read or written.
    if (!fields) throw new Error(`no message ${name} in the schema`);
    return fields;
  }

  private emptyOf(type: string): unknown {
    if (isScalar(type)) return SCALARS[type].empty();
    // Null tells an absent message from one that was sent empty.
    return this.enums.has(type) ? 0 : null;
  }

  private writeFields(writer: BinaryWriter, name: string, message: ProtoMessage): void {
    for (const field of this.fieldsOf(name)) {
      const value = message[field.name];
      if (value === undefined || value === null) continue;
      // Items are written one by one and defaults among them are kept: without its zero, [0, 5]
      // would arrive as [5].
      if (field.repeated) for (const item of value as unknown[]) this.write(writer, field, item);
      else if (!isDefault(value)) this.write(writer, field, value);
    }
  }

  private write(writer: BinaryWriter, field: Field, value: unknown): void {
    const { no, type } = field;
    if (isScalar(type)) {
      writer.tag(no, SCALARS[type].wire);
      (writer[type] as (v: unknown) => BinaryWriter)(value);
    } else if (this.enums.has(type)) {
      writer.tag(no, WireType.Varint).int32(value as number);
    } else {
      // A list may hold hundreds: with a writer for each, their buffers would be most of the work.
      writer.tag(no, WireType.LengthDelimited).fork();
      this.writeFields(writer, type, value as ProtoMessage);
      writer.join();
    }
  }

  private read(reader: BinaryReader, type: string): unknown {
    // The reader may return text where the platform lacks 64-bit support; `BigInt` makes both
    // forms the same.
    if (type === 'uint64' || type === 'int64') return BigInt(reader[type]());
    if (isScalar(type)) return reader[type]();
    if (this.enums.has(type)) return reader.int32();
    return this.decode(type, reader.bytes());
  }

  /** Numbers may come packed into one field or one by one. */
  private readRepeated(reader: BinaryReader, type: string, wire: WireType, into: unknown[]): void {
    const numeric = !isScalar(type) ? this.enums.has(type) : SCALARS[type].wire !== WireType.LengthDelimited;
    if (!numeric || wire !== WireType.LengthDelimited) {
      into.push(this.read(reader, type));
      return;
    }
    // The order matters: reading the length moves `pos` to the first item. With a length byte of 3
    // at position 10, `pos` becomes 11 and `end` 14.
    const end = reader.uint32() + reader.pos;
    while (reader.pos < end) into.push(this.read(reader, type));
  }
}

function readFields(body: string): Field[] {
  const fields: Field[] = [];
  // The group for `repeated` is undefined when the word is missing, which marks a single field.
  for (const [, repeated, type, name, no] of body.matchAll(/(repeated\s+)?(\w+)\s+(\w+)\s*=\s*(\d+)\s*;/g))
    fields.push({ no: Number(no), name: name!, type: type!, repeated: repeated !== undefined });
  return fields;
}

/**
 * Proto3 readers fill in these values themselves, so a single field holding one needn't be sent.
 */
const isDefault = (value: unknown): boolean =>
  value === '' ||
  value === 0 ||
  value === 0n ||
  value === false ||
  (value instanceof Uint8Array && value.length === 0);
