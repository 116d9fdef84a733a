/*
 * Hands made-up STUN requests to followPath and checks which candidate pair is nominated
 * afterwards, on one shared connection, so that each call starts from the pair the last one left.
 */
import type { RTCIceTransport } from 'werift';
import { expect, it } from 'vitest';
import { followPath } from './path';

it('talks to the address that the browser chose last, and to no one else who asks for it', async () => {
  const protocol = {};
  const [wifi, cable] = [
    { protocol, remoteAddr: ['10.0.0.2', 5000] },
    { protocol, remoteAddr: ['10.0.0.3', 5001] },
  ] as const;
  const connection = {
    localUsername: 'gate',
    remoteUsername: 'page',
    candidatePairs: [wifi, cable],
    nominated: wifi as unknown,
  };
  const choose = async (pair: typeof wifi | typeof cable, user: string, ...attributes: string[]) => {
    const message = { attributesKeys: ['USERNAME', ...attributes], getAttributeValue: () => user };
    const request = [message, pair.remoteAddr, protocol] as unknown as Parameters<typeof followPath>[1];
    followPath({ connection } as unknown as RTCIceTransport, request);
    // followPath changes the pair in a microtask; this await goes on in a later one, so the value
    // read next is the one after the change.
    await Promise.resolve();
    return connection.nominated;
  };
  expect(await choose(cable, 'gate:page')).toBe(wifi);
  expect(await choose(cable, 'gate:stranger', 'USE-CANDIDATE')).toBe(wifi);
  expect(await choose(cable, 'gate:page', 'USE-CANDIDATE')).toBe(cable);
});
