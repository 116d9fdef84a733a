/*
 * Tests sending through the public client against a scripted service that holds two sockets, slots
 * 0 and 1. Each test starts logged in and joined to math4 with the clock stopped, so timeouts are
 * brought about by advancing it. A test that needs silence or odd answers replaces the service's
 * handler for 'Message', which otherwise acknowledges.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '../../wire/rtm';
import { ChannelMessageError, PeerMessageError, type RtmChannel, type RtmClient, RtmSdk } from '../index';
import type { OutgoingMessage } from './messages';
import { bothSlots, failureOf, ScriptedService, stopClock, until } from '../testing/scripted-service';

let service: ScriptedService;
let client: RtmClient;
let channel: RtmChannel;

beforeEach(async () => {
  service = await ScriptedService.start();
  RtmSdk.setParameter({ RECONNECTING_AP_INTERVAL: 20, DISABLE_MESSAGE_COMPRESSION: false });
  client = RtmSdk.createInstance('app', { logFilter: RtmSdk.LOG_FILTER_OFF });
  // Stopped before the login, so that the timers the session starts are under the test's control.
  stopClock();
  await client.login({ uid: 'amy2' });
  await bothSlots(client);
  channel = client.createChannel('math4');
  await channel.join();
});
afterEach(() => {
  client.logoutSync();
  vi.useRealTimers();
  service.close();
});

const sentOn = (env: number): Message[] => service.slot(env).received('Message');
const toPeer = (message: OutgoingMessage, peerId = 'tom1') => client.sendMessageToPeer(message, peerId);

test('one lost acknowledgement costs one repetition of the same message; a second one the message', async () => {
  service.on('Message', ({ body }, socket) => {
    const { dialogue, sequence, instance, retry } = body as Message;
    // Answers only the repetition of the first message: the first send succeeds on its second
    // attempt, the second send never gets an answer.
    if (retry === 1 && sequence === 1n) socket.send('Ack', { dialogue, sequence, instance });
  });
  const first = toPeer({ text: 'first' });
  await until(() => sentOn(0).length === 1);
  vi.advanceTimersByTime(6000);
  expect(await first).toEqual({ hasPeerReceived: true });
  // Packets go out on both sockets, so slot 1 shows the same list as slot 0.
  const [original, repeated] = sentOn(1);
  expect(repeated).toEqual({ ...original, retry: 1 });

  const lost = failureOf(toPeer({ text: 'second' }));
  await until(() => sentOn(0).length === 3);
  vi.advanceTimersByTime(6000);
  await until(() => sentOn(0).length === 4);
  // 6000 + 4000 reaches the limit of 10,000 ms for the whole send, 2000 ms before the second
  // attempt would give up by itself.
  vi.advanceTimersByTime(4000);
  expect(await lost).toMatchObject({ code: PeerMessageError.PEER_MESSAGE_ERR_TIMEOUT });
});

test('acknowledgements in any order, doubled or strange reach their own message', async () => {
  service.on('Message');
  const answers = Promise.all([toPeer({ text: 'a' }), toPeer({ text: 'b' }), toPeer({ text: 'c' }, 'kim2')]);
  await until(() => sentOn(0).length === 3);
  const [a, b, c] = sentOn(0);
  // The first matching acknowledgement decides. Here c gets 1 and the later 0 is ignored; b
  // ignores the one with instance 5 and takes the 0; a gets 1. That gives false for a, true for b,
  // false for c.
  service.slot(0).send('Ack', { ...c, code: 1 });
  service.slot(0).send('Ack', { ...c, code: 0 });
  service.slot(1).send('Ack', { ...b, instance: 5n, code: 1 });
  service.slot(1).send('Ack', { ...b, code: 0 });
  service.slot(0).send('Ack', { ...a, code: 1 });
  expect((await answers).map(({ hasPeerReceived }) => hasPeerReceived)).toEqual([false, true, false]);
});

test('of 181 messages within 3 seconds the last is refused, whomever they go to', async () => {
  const refusal = 'Message sent failed, exceeded the 180 message in 3 seconds';
  const all = Array.from({ length: 180 }, (_, i) =>
    i % 2 ? toPeer({ text: 'x' }) : channel.sendMessage({ text: 'x' }),
  );
  await Promise.all(all);
  // At exactly 3000 ms the 180 messages still count, as the window includes its end; one
  // millisecond later they have all dropped out.
  vi.advanceTimersByTime(3000);
  await expect(channel.sendMessage({ text: 'x' })).rejects.toMatchObject({ code: 3, message: refusal });
  await expect(toPeer({ text: 'x' })).rejects.toMatchObject({ code: 5, message: refusal });
  vi.advanceTimersByTime(1);
  await channel.sendMessage({ text: 'x' });
});

test('what is sent while the line is down goes out when it is back, within the same ten seconds', async () => {
  let isHeld = true;
  service.access = async () => {
    await until(() => !isHeld);
    return {};
  };
  const cut = async () => {
    service.open.forEach((socket) => socket.cut());
    await until(() => client.connectionState === 'RECONNECTING');
  };
  await cut();
  service.on('Message');
  const sent = failureOf(channel.sendMessage({ text: 'late' }));
  // One attempt takes no longer than that; the next one comes after a pause.
  vi.advanceTimersByTime(5900);
  isHeld = false;
  // Steps of 1 ms let the pause before the next connection attempt pass while using up little of
  // the time that is left.
  await until(() => {
    vi.advanceTimersByTime(1);
    return service.open.length > 0 && sentOn(0)?.length === 1;
  });
  // 5900 + 4100 makes the full ten seconds. Counted from the moment of sending alone, 4100 ms
  // would not even end the first attempt.
  vi.advanceTimersByTime(4100);
  expect(await sent).toMatchObject({ code: ChannelMessageError.CHANNEL_MESSAGE_ERR_TIMEOUT });

  isHeld = true;
  await cut();
  const never = failureOf(toPeer({ text: 'never' }));
  vi.advanceTimersByTime(9000);
  expect(await never).toMatchObject({ code: PeerMessageError.PEER_MESSAGE_ERR_TIMEOUT });
  // Releases the `until` in the access handler, which would otherwise go on waiting after the
  // test.
  isHeld = false;
});

/**
 * Exactly the largest payload: the next test sends it as text with success, while one more byte,
 * or the other fields of a media record around it, goes over the limit.
 */
const full = 'x'.repeat(32_768);
const endCall = 'OrvanaRTMLegacyEndcallCompatibleMessagePrefix';
test.each<[string, unknown, string, number]>([
  ['text', 'hi', 'message object is not a plain object', 7],
  ['no content', {}, 'messageType is undefined', 7],
  [
    'both contents',
    { rawMessage: new Uint8Array(1), text: 'a' },
    'Raw messages cannot have text property. Use description instead',
    7,
  ],
  ['an unknown type', { messageType: 'VIDEO' }, 'Invalid message type', 7],
  ['a file that was never uploaded', { messageType: 'FILE' }, 'Message is not valid', 7],
  [
    'too large a thumbnail',
    { messageType: 'IMAGE', mediaId: '0', thumbnail: new Blob([full]) },
    'The message size is over the 32KB limit',
    7,
  ],
  ['too much text', { text: `${full}x` }, 'The message size is over the 32KB limit', 7],
  [
    'too much in three-byte letters',
    { text: '中'.repeat(10_923) },
    'The message size is over the 32KB limit',
    7,
  ],
  ['half an end call', { text: `${endCall}_math4` }, 'Message is not valid', 7],
])('%s is no message', async (_what, message, text, code) => {
  await expect(toPeer(message as OutgoingMessage)).rejects.toMatchObject({ message: text, code });
});

test('a message arrives as it was sent, compressed or not', async () => {
  const heard: unknown[] = [];
  client.on('MessageFromPeer', (message, peerId) => heard.push([peerId, message]));
  // Sends the packet back instead of acknowledging it, so the client hears its own messages as
  // coming from amy2. Both sockets echo, yet each message must be heard once.
  service.on('Message', ({ body }, socket) => socket.send('Message', body as Message));
  const rawMessage = new TextEncoder().encode(full);
  // 63 two-byte letters are 126 bytes and go out uncompressed; the two of 32,768 bytes are
  // compressed.
  const messages = [{ text: 'é'.repeat(63) }, { text: full }, { rawMessage, description: '' }];
  const sends = messages.map((message) => toPeer(message).catch(() => {}));
  await until(() => heard.length === 3);
  expect(heard).toEqual([
    ['amy2', { messageType: 'TEXT', text: 'é'.repeat(63) }],
    ['amy2', { messageType: 'TEXT', text: full }],
    ['amy2', { messageType: 'RAW', rawMessage, description: '' }],
  ]);
  expect(sentOn(0).map(({ compressed }) => compressed)).toEqual([false, true, true]);
  // Nothing was acknowledged, so the sends run into their limit here; the `catch` above swallows
  // those failures.
  vi.advanceTimersByTime(10_000);
  await Promise.all(sends);
});
