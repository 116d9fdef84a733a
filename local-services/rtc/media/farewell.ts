import type { RTCDtlsTransport } from 'werift';

const HEADER_BYTES = 13;
const ALERT = 21;
const HANDSHAKE = 22;
const HELLO = 1;

type Socket = NonNullable<RTCDtlsTransport['dtls']>;

function* recordsOf(datagram: Buffer): Generator<Buffer> {
  for (let at = 0; at + HEADER_BYTES <= datagram.length;) {
    const end = at + HEADER_BYTES + datagram.readUInt16BE(at + 11);
    yield datagram.subarray(at, end);
    at = end;
  }
}

const epochOf = (record: Buffer): number => record.readUInt16BE(3);

/** True when it was written with the keys of this connection. */
function isAuthentic({ cipher }: Socket, record: Buffer): boolean {
  const header = {
    type: record[0]!,
    version: record.readUInt16BE(1),
    epoch: epochOf(record),
    sequenceNumber: record.readUIntBE(5, 6),
  };
  try {
    cipher.cipher.decrypt(cipher.sessionType, record.subarray(HEADER_BYTES), header);
    return true;
  } catch {
    return false;
  }
}

/** A late copy of the first greeting, or a forged one, would begin the handshake anew. */
const isGreeting = (record: Buffer): boolean =>
  record[0] === HANDSHAKE && epochOf(record) === 0 && record[HEADER_BYTES] === HELLO;

/**
 * Takes over from the handshake once both sides have their keys. By itself the connection would take
 * anybody's word that the other side has left: one stray packet could end it. `left` is called when
 * the other side itself says so.
 */
export function awaitFarewell({ dtls }: RTCDtlsTransport, left: () => void): void {
  const { socket } = dtls!.transport;
  const read = socket.onData;
  socket.onData = (datagram, address) => {
    for (const record of recordsOf(datagram)) {
      const isHandshake = record[0]! < ALERT || record[0] === HANDSHAKE;
      if (isHandshake && !isGreeting(record)) read(record, address);
      else if (record[0] === ALERT && isAuthentic(dtls!, record)) left();
    }
  };
}
