/** For those who keep or pass on the engine's data as bytes. The socket itself carries JSON. */

let idsGiven = 0;

export class BasePilvoBuffer {
  private givenId: string | undefined;

  /** Unique on the page. Only a buffer that is asked takes one. */
  get id(): string {
    return (this.givenId ??= String(idsGiven++));
  }
}

/** Bytes of a digest. */
export const MD5BinaryLength = 16;

/** The digest of all zeros, one letter for each byte. */
export const MD5ZeroBinary = /* @__PURE__ */ '\0'.repeat(MD5BinaryLength);

export enum AccessUpdaterKind {
  Readonly = 0,
  Writable = 1,
}

export enum ForwardMode {
  SingleForward = 0,
  DoubleForward = 1,
}

/** Its first byte. Throws at an empty buffer. */
export function getKindWithAccessUpdaterBuffer(buffer: ArrayBuffer | ArrayBufferView): AccessUpdaterKind {
  const view = ArrayBuffer.isView(buffer)
    ? new DataView(buffer.buffer, buffer.byteOffset, buffer.byteLength)
    : new DataView(buffer);
  return view.getUint8(0);
}
