/*
 * Checks what the settings of a client accept and refuse, without a join or a server. Refusals are
 * compared by their text, accepted settings by the fields they leave on the client. Each case
 * makes a client of its own, so no setting carries over to the next.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { logger, LogLevel } from '../foundation';
import { OrvanaRTCClient } from './orvana-rtc-client';

// Keeps the expected warnings out of the output. A spy on the logger still counts the calls.
beforeAll(() => logger.setLogLevel(LogLevel.NONE));

const createClient = (mode: 'rtc' | 'live' = 'live') =>
  new OrvanaRTCClient({ mode, codec: 'vp8', role: 'host' });
const SALT = new Uint8Array(32);
const RELAY = { turnServerURL: 'relay', username: 'user', password: 'secret' };

describe('settings of a client', () => {
  // An empty complaint means that the settings are accepted. The last row shows that even the mode
  // 'none' needs a secret.
  it.each([
    ['aes-128-gcm', 'secret', undefined, ''],
    ['aes-128-gcm2', 'secret', SALT, ''],
    ['aes-128-gcm2', 'secret', undefined, 'salt must be an Uint8Array and exactly equal to 32 bytes'],
    ['aes-128-gcm', 'secret', SALT, 'current encrypt mode does not need salt'],
    ['rot13', 'secret', undefined, 'encryptionMode can only be set as'],
    ['none', '', undefined, 'Invalid secret'],
  ])('encrypts with %s, secret "%s" and salt %o: "%s"', (mode, secret, salt, complaint) => {
    let refusal = '';
    try {
      createClient().setEncryptionConfig(mode, secret, salt);
    } catch (error) {
      // Keeps the part of the message after its first colon, without what stands before it.
      refusal = (error as Error).message.split(': ')[1]!;
    }
    // A complaint is compared as a beginning: 'Invalid secret' looks at the first 14 characters.
    // For an empty one the length 0 becomes Infinity, so the whole refusal counts and any text
    // fails the case.
    expect(refusal.slice(0, complaint.length || Infinity)).toBe(complaint);
  });

  it('warns of a weak secret', () => {
    const warning = vi.spyOn(logger, 'warning');
    createClient().setEncryptionConfig('aes-128-gcm', 'Str0ng,secret');
    expect(warning).not.toHaveBeenCalled();
    // Eight lowercase letters are long enough, but lack a capital, a digit and a special
    // character.
    createClient().setEncryptionConfig('aes-128-gcm', 'weakling');
    expect(warning).toHaveBeenCalledWith(expect.stringContaining('The secret is not strong:\n      The'));
  });

  // An entry with `turnServerURL` is taken as a relay, one with `urls` as an ICE server. A single
  // entry ends up in a list.
  it.each([
    [RELAY, { mode: 'manual', servers: [RELAY] }],
    [[{ urls: 'turn:relay' }], { mode: 'original-manual', servers: [{ urls: 'turn:relay' }] }],
  ])('takes %j for its relays', (servers, settings) => {
    const client = createClient();
    client.setTurnServer(servers);
    expect(client._turnServer).toEqual(settings);
    // Stopping the proxy also drops relays that were set by hand.
    client.stopProxyServer();
    expect(client._turnServer).toEqual({ mode: 'auto', servers: [] });
  });

  // In rtc mode even the plain role of host is refused.
  it.each([
    ['rtc', 'host', undefined, 'rtc mode can not use setClientRole'],
    ['live', 'host', { level: 1 }, 'host mode can not set audience latency level'],
    ['live', 'audience', { level: 3 }, 'level can only be set as [1,2]'],
  ] as const)('refuses in mode %s the role %s with %j', async (mode, role, options, text) => {
    const change = createClient(mode).setClientRole(role, options as never);
    await expect(change).rejects.toThrow(text);
  });

  it('refuses a new token to somebody who has none, and a good deal more before a join', async () => {
    const client = createClient();
    await expect(client.renewToken('new')).rejects.toThrow('should not be called before user join');
    // This one throws at once, while the two around it reject. An empty track list is complained
    // of before the missing join.
    expect(() => client.sendStreamMessage('hello')).toThrow('can not send data stream, not joined');
    await expect(client.publish([])).rejects.toThrow('track list is empty');
  });
});
