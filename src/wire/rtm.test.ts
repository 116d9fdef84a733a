/*
 * Sends packets through `encodePacket` and `decodePacket` to check that values survive and omitted
 * fields come back as defaults, then feeds in bytes that must throw.
 */
import { expect, test } from 'vitest';
import { decodePacket, encodePacket } from './rtm';

test('a packet comes out as it went in, 64-bit numbers, bytes and lists included', () => {
  // Above both the signed 64-bit range and 2^53, where `number` stops being exact, so a lossy
  // conversion on the way would show.
  const instance = 2n ** 63n + 5n;
  const message = { dialogue: 7n, instance, src: 'tom1', dst: 'math4', payload: new Uint8Array([0, 255]) };
  expect(decodePacket(encodePacket('Message', message)).body).toMatchObject({
    ...message,
    toPeer: false,
    ms: 0n,
  });

  const groupInfos = [
    { group: 'a', memberCount: 2 },
    { group: 'b', memberCount: 0 },
  ];
  expect(decodePacket(encodePacket('GroupCountRet', { seq: 1n, groupInfos })).body).toMatchObject({
    groupInfos,
  });
  expect(decodePacket(encodePacket('FileUploadIndexRet', { servers: [1, 0, 300] })).body).toMatchObject({
    servers: [1, 0, 300],
  });
});

test('bytes that are no packet are refused', () => {
  for (const bytes of [
    new Uint8Array(),
    new Uint8Array([255, 255, 255]),
    new TextEncoder().encode('{"a":1}'),
  ])
    expect(() => decodePacket(bytes)).toThrow();
});
