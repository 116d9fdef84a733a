/*
 * Exercises `GatewayClient` from join to leave over scripted sockets: the tests play the gateway
 * by opening the newest socket, answering requests by name or dropping the line. `createGateway`
 * builds a client, `joined` takes one through a full join, and `StagedConnection` plays the media
 * connection whose offers the client forwards. Clients that came in through `joined` are made to
 * leave after each test, because a uid can be in a channel only once per page.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { emitAsPromise, SdkEventEmitter, type JoinInfo } from '../../foundation';
import type {
  ConnectionEvents,
  LocalTrackPublisher,
  P2PConnectionState,
  RemoteTrackSubscriber,
  StatsCollector,
  SubscribeOptions,
} from '../../transport';
import { GatewayClient } from './gateway-client';
import { pass, ScriptedSocket, scriptSockets, unscriptSockets } from '../testing/scripted-socket';

beforeEach(scriptSockets);
afterEach(unscriptSockets);

/**
 * `retry` is read back from the sent offers to see whether the client allows another try.
 */
const OFFER = { messageType: 'OFFER', sdp: 'offer', offererSessionId: 104, retry: true } as const;
/**
 * The gateway's `sdp` is itself JSON text, so the client has to parse it to get at 'answer'.
 */
const ANSWER = { sdp: JSON.stringify({ sdp: 'answer' }) };

/**
 * Makes a new object on each call, because a join writes the gateway's relays into its
 * `turnServer`.
 */
const joinAs = (uid: number, address = 'localhost:8300'): JoinInfo => ({
  clientId: 'client-1',
  appId: 'app',
  sid: 'S',
  cname: 'room',
  uid,
  token: 'token',
  turnServer: { mode: 'auto', servers: [] },
  cloudProxyServer: 'disabled',
  gatewayAddrs: [address],
});

/** A media connection that only asks its questions. */
class StagedConnection extends SdkEventEmitter<ConnectionEvents> {
  private static lastId = 0;
  connectionState: P2PConnectionState = 'connecting';
  readonly ID = ++StagedConnection.lastId;
  readonly pc = { ID: 5 };
  _hints = [];

  constructor(
    private readonly uid: number,
    public subscribeOptions: SubscribeOptions = { audio: true, video: true },
  ) {
    super();
  }

  getUserId = () => this.uid;
  startP2PConnection = async () => {};
  readyToReconnectPC = vi.fn<() => void>();
  setSubscribeOptions = async (options: SubscribeOptions) => void (this.subscribeOptions = options);
  /**
   * Puts the question to the client; the promise settles with the answer or the refusal.
   */
  readonly offer = () => emitAsPromise(this, 'need-answer', OFFER);

  asPublisher = () => this as unknown as LocalTrackPublisher;
  asSubscriber = () => this as unknown as RemoteTrackSubscriber;
}

function createGateway() {
  const statsCollector = {} as StatsCollector;
  const spec = { clientId: 'client-1', mode: 'live', codec: 'vp8', role: 'host' } as const;
  const retry = { websocketRetryConfig: {}, forceWaitGatewayResponse: true };
  const gateway = new GatewayClient({ ...spec, ...retry, statsCollector });
  const states: string[] = [];
  // Gives lines such as 'DISCONNECTED DISCONNECTING LEAVE': new state, previous state and, if
  // there is one, the reason.
  gateway.on('connection-state-change', (...change) => states.push(change.join(' ')));
  gateway.on('is-p2p-dis', (answer) => answer(false));
  return { gateway, states };
}

async function joined(joinInfo = joinAs(1)) {
  const staged = createGateway();
  // Awaited only further down: the join can't finish until its socket is open and the request is
  // answered.
  const joining = staged.gateway.join(joinInfo, 'token');
  ScriptedSocket.newest.open();
  await ScriptedSocket.newest.answer('JOIN', { uid: joinInfo.uid, rejoin_token: 'seat' });
  await joining;
  left.push(staged.gateway);
  return staged;
}

const left: GatewayClient[] = [];
afterEach(async () => {
  // A client left in the channel would make the next join with the same uid fail with
  // UID_CONFLICT.
  for (const gateway of left.splice(0)) await gateway.leave(true);
});

describe('GatewayClient', () => {
  it('lets a page be in a channel only once with one uid', async () => {
    const { gateway } = await joined();
    const second = createGateway().gateway;
    await expect(second.join(joinAs(1), 'token')).rejects.toMatchObject({ code: 'UID_CONFLICT' });
    await gateway.leave(true);
    // This join succeeds only if leaving has freed the uid.
    await joined();
  });

  it('leaves within three seconds when nobody says good-bye', async () => {
    const { gateway, states } = await joined();
    const done = vi.fn<() => void>();
    // Not awaited, so that the outcome can be looked at after 2900 ms, before the limit, and after
    // 3100 ms, past it.
    void gateway.leave().then(done);
    await pass(2900);
    expect(done).not.toHaveBeenCalled();
    await pass(200);
    expect(done).toHaveBeenCalled();
    expect(states.slice(-2)).toEqual(['DISCONNECTING CONNECTED', 'DISCONNECTED DISCONNECTING LEAVE']);
  });

  // The relay's port is the gateway's plus 30: 8300 gives 8330 and 443 gives 473, for UDP and TCP
  // alike.
  it.each([
    ['localhost:8300', { turnServerURL: 'localhost', udpport: 8330, tcpport: 8330 }],
    ['gate.example:443', { turnServerURL: 'gate.example', udpport: 473, tcpport: 473 }],
  ])('names the relay that belongs to the gateway at %s', async (address, relay) => {
    const joinInfo = joinAs(1, address);
    await joined(joinInfo);
    expect(joinInfo.turnServer.serversFromGateway).toMatchObject([relay]);
  });

  it('takes a proxy without a port for no relay', async () => {
    const joinInfo = { ...joinAs(1, 'gate.example:443'), proxyServer: 'proxy.example' };
    await joined(joinInfo);
    expect(joinInfo.turnServer.serversFromGateway).toEqual([]);
  });

  it('ends a publish whose answer came after its connection was closed', async () => {
    const { gateway } = await joined();
    const connection = new StagedConnection(1);
    await gateway.publish(connection.asPublisher(), 'high');
    // The request is already out when the connection closes, so the gateway accepts a stream that
    // nobody sends any more. The client has to take it back.
    void connection.offer();
    connection.connectionState = 'disconnected';
    await ScriptedSocket.newest.answer('PUBLISH', ANSWER);
    expect(ScriptedSocket.newest.requests('UNPUBLISH')).toMatchObject([
      { _message: { stream_id: 1, stream_type: 'high' } },
    ]);
  });

  it('leaves a publish alone that has taken the place of an abandoned one', async () => {
    const { gateway } = await joined();
    const [first, second] = [new StagedConnection(1), new StagedConnection(1)];
    await gateway.publish(first.asPublisher(), 'high');
    void first.offer();
    first.connectionState = 'disconnected';
    // Both connections share uid 1 and the type 'high', so an UNPUBLISH for the late answer to the
    // first would end the second.
    await gateway.publish(second.asPublisher(), 'high');
    await ScriptedSocket.newest.answer('PUBLISH', ANSWER);
    expect(ScriptedSocket.newest.requests('UNPUBLISH')).toEqual([]);
  });

  // Code 2021 earns one more offer; a second 2021 or a 2000 ends the subscription with an error.
  it.each([
    [[2021, ANSWER], 'answer'],
    [[2021, 2021], 'UNEXPECTED_RESPONSE'],
    [[2000], 'UNEXPECTED_RESPONSE'],
  ])('answers a subscription that the gateway answers with %j', async (replies, outcome) => {
    const { gateway } = await joined();
    const connection = new StagedConnection(3);
    await gateway.subscribe(connection.asSubscriber());
    // Folds success and failure into one string for the table, and attaches the handlers before an
    // answer can reject.
    const result = connection.offer().then(
      ({ sdp }) => sdp,
      ({ code }) => code as string,
    );
    for (const reply of replies) await ScriptedSocket.newest.answer('SUBSCRIBE', reply);
    expect(await result).toBe(outcome);
    const offers = ScriptedSocket.newest.requests('SUBSCRIBE').map(({ _message }) => _message.sdp as string);
    const mayRetry = offers.map((offer) => (JSON.parse(offer) as typeof OFFER).retry);
    // The first offer allows a retry, the second doesn't: two replies give [true, false], one
    // gives [true].
    expect(mayRetry).toEqual([true, false].slice(0, replies.length));
  });

  it.each([
    ['refuses to end it', async () => ScriptedSocket.newest.answer('UNSUBSCRIBE', 2021), false],
    ['is gone', async () => ScriptedSocket.newest.drop(), true],
  ])(
    'lets a lost subscription wait only for a gateway that will be back: it %s',
    async (_how, reply, waits) => {
      const { gateway } = await joined();
      const connection = new StagedConnection(3);
      await gateway.subscribe(connection.asSubscriber());
      void connection.offer();
      await ScriptedSocket.newest.answer('SUBSCRIBE', ANSWER);
      const mustWait = emitAsPromise(connection, 'need-unsub');
      await reply();
      expect(await mustWait).toBe(waits);
    },
  );

  it('tells the gateway after an outage which kinds were chosen during it', async () => {
    const { gateway } = await joined();
    const connection = new StagedConnection(3, { audio: true, video: false });
    await gateway.subscribe(connection.asSubscriber());
    connection.connectionState = 'connected';
    // With the line down no request can go out, so the choice has to be kept until the REJOIN is
    // answered.
    ScriptedSocket.newest.drop();
    await gateway.subscribeChange(connection.asSubscriber(), { audio: true, video: true });
    // Time for the client to make a new socket, which then is the newest.
    await pass(500);
    ScriptedSocket.newest.open();
    await ScriptedSocket.newest.answer('REJOIN', { peers: [] });
    expect(ScriptedSocket.newest.requests('SUBSCRIBE_CHANGE')).toMatchObject([
      { _message: { stream_id: 3, audio: true, video: true } },
    ]);
  });

  it('parks what is published while the gateway is away, and refuses it before the join', async () => {
    const { gateway } = await joined();
    ScriptedSocket.newest.drop();
    const connection = new StagedConnection(1);
    // With the line down this still resolves, and the connection is told through
    // `readyToReconnectPC` instead.
    await gateway.publish(connection.asPublisher(), 'high');
    expect(connection.readyToReconnectPC).toHaveBeenCalled();
    await expect(createGateway().gateway.publish(connection.asPublisher(), 'high')).rejects.toThrow(
      'publish no joinInfo',
    );
  });

  it('uses a renewed token for every later join', async () => {
    const { gateway } = await joined();
    gateway.on('is-p2p-dis', (answer) => answer(true));
    gateway.on('req-gate-url', (answer) => answer(['ws://next/']));
    const renewing = gateway.renewToken('new');
    await ScriptedSocket.newest.answer('RENEW_TOKEN');
    await renewing;
    ScriptedSocket.newest.drop();
    await pass(2000);
    ScriptedSocket.newest.open();
    // Only the newest socket is searched, so the first join with the old token is not counted.
    expect(ScriptedSocket.newest.requests('JOIN')).toMatchObject([{ _message: { channel_key: 'new' } }]);
  });
});
