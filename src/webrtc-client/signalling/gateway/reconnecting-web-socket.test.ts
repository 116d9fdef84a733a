/*
 * Runs the reconnecting websocket against scripted sockets and a fake clock, so a test decides
 * when a socket opens or drops and how many milliseconds pass. Every socket made is recorded,
 * which lets the tests count attempts and compare their URLs. Setup empties that record before
 * each test and puts in the fake clock and socket class, which teardown takes out again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ReconnectingWebSocket } from './reconnecting-web-socket';
import { pass, ScriptedSocket, scriptSockets, unscriptSockets } from '../testing/scripted-socket';

beforeEach(scriptSockets);
afterEach(unscriptSockets);

const GATEWAYS = ['ws://one/', 'ws://two/'];
const urls = () => ScriptedSocket.all.map(({ url }) => url);

/**
 * `init` settles only after a socket opens, so it isn't awaited here: the test itself has to open
 * that socket. It can do so at once, as `init` makes the socket synchronously.
 */
async function opened(retryConfig = {}): Promise<ReconnectingWebSocket> {
  const socket = new ReconnectingWebSocket('test', retryConfig);
  void socket.init(GATEWAYS);
  ScriptedSocket.newest.open();
  await pass(0);
  return socket;
}

describe('ReconnectingWebSocket', () => {
  it('tries the same gateway at growing intervals, and from the first one again after a success', async () => {
    const socket = await opened();
    ScriptedSocket.newest.drop();
    // The wait is 500 × 1.5^n for n attempts since the last open: 500, 750, 1125. Stopping 1 ms
    // short of each shows that no attempt comes early.
    for (const wait of [500, 750, 1125]) {
      const before = ScriptedSocket.all.length;
      await pass(wait - 1);
      expect(ScriptedSocket.all).toHaveLength(before);
      await pass(1);
      expect(ScriptedSocket.all).toHaveLength(before + 1);
      ScriptedSocket.newest.drop();
    }
    await pass(10_000);
    ScriptedSocket.newest.open();
    expect(socket.state).toBe('connected');
    expect(new Set(urls())).toEqual(new Set(['ws://one/']));
    ScriptedSocket.newest.drop();
    await pass(500);
    // State 0 is a fresh socket still connecting, as the dropped one would show 3. The wait was
    // 500 again because opening reset the count.
    expect(ScriptedSocket.newest.readyState).toBe(0);
  });

  it('goes through the list while none has opened, then asks for a new one', async () => {
    const socket = new ReconnectingWebSocket('test', {});
    socket.on('requestNewUrls', (answer) => answer(['ws://three/']));
    const open = socket.init(GATEWAYS);
    ScriptedSocket.newest.drop();
    await pass(500);
    ScriptedSocket.newest.drop();
    // Covers two waits: 750 ms, which ends in finding no third URL, then 1125 ms, after which the
    // new list is requested.
    await pass(10_000);
    ScriptedSocket.newest.open();
    await open;
    expect(urls()).toEqual(['ws://one/', 'ws://two/', 'ws://three/']);
  });

  it('gives up a handshake that takes too long', async () => {
    await opened();
    ScriptedSocket.newest.drop();
    await pass(500);
    // The second socket never opens, so it is closed after 5000 ms. One attempt has been counted
    // by then, which makes the next wait 750 ms.
    await pass(5000 + 750);
    expect(ScriptedSocket.all).toHaveLength(3);
  });

  it('leaves no second reconnection behind when its owner closes it and starts anew', async () => {
    const socket = await opened();
    ScriptedSocket.newest.drop();
    await pass(100);
    socket.close();
    // Starts before the old wait has resumed. The raised connection id, not the state, is what
    // tells that wait it is outdated.
    void socket.init(GATEWAYS);
    ScriptedSocket.newest.open();
    await pass(60_000);
    expect(ScriptedSocket.all).toHaveLength(2);
    expect(socket.state).toBe('connected');
  });

  it('stays failed once it has said so', async () => {
    const socket = await opened({ maxRetryCount: 3 });
    const failed = vi.fn<() => void>();
    socket.on('failed', failed);
    socket.on('requestNewUrls', (_answer, fail) => fail(new Error('no gateway')));
    socket.reconnect('recover', 'SERVER_ERROR');
    // Three refused requests for URLs, after 500, 750 and 1125 ms, use up the attempts. No second
    // socket is made, as there was never a new URL to open.
    await pass(60_000);
    expect(failed).toHaveBeenCalledOnce();
    expect(socket.state).toBe('failed');
    expect(ScriptedSocket.all).toHaveLength(1);
  });

  it('uses the moment at which the page is online again', async () => {
    const page = new EventTarget();
    vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
    vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
    await opened();
    ScriptedSocket.newest.drop();
    // Far short of the 500 ms wait, so the second socket can only be due to the event.
    await pass(10);
    page.dispatchEvent(new Event('online'));
    await pass(0);
    expect(ScriptedSocket.all).toHaveLength(2);
  });
});
