import { expect, test } from 'vitest';
import { isMediaBlocked } from './media-way';
import type { OrvanaRTCClient } from './orvana-rtc-client';

/** A page whose media has lost its way, `silence` ms after its gateway was heard. */
const client = (silence: number, _isMediaBlocked = false) =>
  ({
    connectionState: 'CONNECTED',
    _highStream: { isBlocked: true, hasWay: false },
    _remoteStream: new Map(),
    _isMediaBlocked,
    _gateway: { signal: { silence } },
  }) as unknown as OrvanaRTCClient;

test('a network is said to let no media through only by a gateway that answers, and until media comes', () => {
  expect([client(500), client(6000), client(2900, true)].map(isMediaBlocked)).toEqual([true, false, true]);
});
