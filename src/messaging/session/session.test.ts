/*
 * Tests the life of a session against a scripted service: login, joins, cuts and reconnection,
 * token renewal, and the end by logout or by a login elsewhere. Each test gets a fresh client that
 * isn't logged in, and `states` collects its changes as "STATE REASON". Tests then replace the
 * service's handlers or cut its sockets and check what the client sends, reports and rejects. The
 * clock is real until a test stops it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AccessCode } from '../../wire/rtm';
import {
  JoinChannelError,
  LeaveChannelError,
  LoginError,
  RenewTokenError,
  type RtmClient,
  RtmSdk,
} from '../index';
import { bothSlots, failureOf, ScriptedService, stopClock, until } from '../testing/scripted-service';
import { REQUEST_MS } from './line';

let service: ScriptedService;
let client: RtmClient;
let states: string[];

beforeEach(async () => {
  service = await ScriptedService.start();
  RtmSdk.setParameter({ RECONNECTING_AP_INTERVAL: 20 });
  client = RtmSdk.createInstance('app', { logFilter: RtmSdk.LOG_FILTER_OFF });
  states = [];
  client.on('ConnectionStateChanged', (state, reason) => states.push(`${state} ${reason}`));
});
afterEach(() => {
  vi.useRealTimers();
  // Several tests end with the client logged out already.
  if (client.connectionState !== 'DISCONNECTED') client.logoutSync();
  service.close();
});

const login = async () => {
  await client.login({ uid: 'amy2', token: 'secret' });
  // Tests address slots 0 and 1 directly, so both sockets have to be up before they go on.
  await bothSlots(client);
};

const joined = async (channelId = 'math4') => {
  const channel = client.createChannel(channelId);
  await channel.join();
  return channel;
};

const cutAll = () => service.open.forEach((socket) => socket.cut());

/**
 * A message as the service delivers it. The payload repeats the sequence number, so the text that
 * is heard tells which message arrived.
 */
const text = (sequence: number, more: object = {}) => ({
  dialogue: 1n,
  sequence: BigInt(sequence),
  instance: 9n,
  src: 'server',
  dst: 'math4',
  payload: Buffer.from(String(sequence)),
  ...more,
});

test('after a cut the client is back in its channel before it says CONNECTED', async () => {
  await login();
  await joined();
  const answers: (() => void)[] = [];
  // Holds the replies back, so that the test can look at the state while the channel is still
  // being entered.
  service.on('GroupEnter', ({ body }, socket) => {
    answers.push(() => socket.send('GroupReply', body as { seq: bigint }));
  });
  cutAll();
  await until(() => answers.length === 2);
  expect(states.at(-1)).toBe('RECONNECTING INTERRUPTED');
  // Of the two requests, one for each socket, a single answer is enough for CONNECTED.
  answers[1]!();
  await until(() => states.at(-1) === 'CONNECTED LOGIN_SUCCESS');
  expect(service.slot(0).received('UserLogin')[0]).toMatchObject({ account: 'amy2', relogin: true });
});

test('the first message may follow the answer to a join at its heels', async () => {
  await login();
  // Both packets leave together, so the message may be handled before the code waiting for
  // `join()` runs. It must not be lost in between.
  service.on('GroupEnter', ({ body }, socket) => {
    socket.send('GroupReply', body as { seq: bigint });
    socket.send('Message', text(1));
  });
  const channel = client.createChannel('math4');
  const heard: (string | undefined)[] = [];
  channel.on('ChannelMessage', (message) => heard.push(message.text));
  await channel.join();
  await until(() => heard.length > 0);
  expect(heard).toEqual(['1']);
});

test('a join that is left before its answer fails, and does not count as joined', async () => {
  await login();
  const channel = client.createChannel('math4');
  const join = failureOf(channel.join());
  client.session!.requestChannelLeave(channel);
  expect(await join).toMatchObject({ code: JoinChannelError.JOIN_CHANNEL_ERR_ABORTED_BY_LEAVE });
  await channel.join();
});

test('a join that gets no answer is taken back, for the service may have heard it', async () => {
  await login();
  // Without a handler the service stays silent.
  service.on('GroupEnter');
  stopClock();
  const join = failureOf(client.createChannel('math4').join());
  await until(() => service.open.some((socket) => socket.received('GroupEnter').length === 1));
  vi.advanceTimersByTime(REQUEST_MS);
  expect(await join).toMatchObject({ code: JoinChannelError.JOIN_CHANNEL_TIMEOUT });
  // The client can't tell a lost request from a lost answer, so it sends a leave on each open
  // socket.
  await until(() => service.open.every((socket) => socket.received('GroupLeave').length === 1));
});

test('a leave that cannot be sent fails with its own code, and is reported', async () => {
  await login();
  const channel = await joined();
  const originalError = new Error('broken socket');
  // Breaks just the next packet of one socket, which is the leave; later packets go out as usual.
  vi.spyOn(client.session!.getLoginSockets()[0]!, 'sendPacket').mockImplementationOnce(() => {
    throw originalError;
  });
  const code = LeaveChannelError.LEAVE_CHANNEL_ERR_FAILURE;
  await expect(channel.leave()).rejects.toMatchObject({ name: 'RtmUnexpectedError', code, originalError });
  await vi.waitUntil(
    () => service.reports.some(({ name, fields }) => name === 'ChnLeave' && fields.errCode === code),
    { timeout: 15_000 },
  );
});

test('what comes on both sockets is delivered once, however far one lags behind', async () => {
  await login();
  const channel = await joined();
  const heard: (string | undefined)[] = [];
  channel.on('ChannelMessage', (message) => heard.push(message.text));
  channel.on('MemberJoined', (member) => heard.push(member));
  const numbers = Array.from({ length: 3000 }, (_, i) => i + 1);
  // Slot 0 delivers everything before slot 1 begins, so the second copy of a message comes 3000
  // messages after the first. Remembering only a few recent numbers would not be enough.
  for (const env of [0, 1]) {
    for (const number of numbers) service.slot(env).send('Message', text(number));
    service.slot(env).send('GroupEnterNotice', { group: 'math4', account: 'tom1', ms: 5n });
  }
  // Copies are acknowledged even when they aren't delivered: 2 × 3000. Waiting for all of them
  // means that the duplicates have been handled before `heard` is compared.
  await until(() => service.slot(0).received('Ack').length + service.slot(1).received('Ack').length === 6000);
  expect(heard).toEqual([...numbers.map(String), 'tom1']);
});

test('with one socket dead everything goes on; a new one enters what is joined, and nothing else', async () => {
  await login();
  const channel = await joined();
  stopClock();
  /** Cuts a slot and gives the socket that takes its place. */
  const replaced = async (env: number, during = async () => {}) => {
    const dead = service.slot(env);
    dead.cut();
    await until(() => !dead.isOpen);
    await during();
    // `advanceTimersByTime` returns `vi`, which is truthy, so each check moves the clock by 100 ms
    // and then looks for the new socket.
    await until(() => Boolean(vi.advanceTimersByTime(100) && service.slot(env)));
    return service.slot(env);
  };
  // The message is sent and acknowledged while slot 0 is dead, so the other socket has carried it.
  const zero = await replaced(0, () => channel.sendMessage({ text: 'hi' }));
  await until(() => zero.received('GroupEnter').length === 1);
  await channel.leave();
  const one = await replaced(1);
  await client.createChannel('other').join();
  // `account` holds the channel's name in this packet. Had the new socket entered math4, which was
  // left before, that entry would stand in the list beside 'other'.
  expect(one.received('GroupEnter').map(({ account }) => account)).toEqual(['other']);
  expect(states.at(-1)).toBe('CONNECTED LOGIN_SUCCESS');
});

test('a silent line counts as lost', async () => {
  // Comes before the login, as the timers that watch the line must run on the stopped clock.
  stopClock();
  await login();
  service.on('Ping');
  // Pings go unanswered from here on. The line still counts as alive after 14,000 ms and as lost
  // by 16,000.
  vi.advanceTimersByTime(14_000);
  expect(client.connectionState).toBe('CONNECTED');
  vi.advanceTimersByTime(2000);
  expect(client.connectionState).toBe('RECONNECTING');
});

test('a login elsewhere ends the session for good, also when it happened while this one was cut off', async () => {
  await login();
  await joined();
  service.slot(0).send('UserDrop', { code: 11 });
  await until(() => service.open.length === 0);
  expect(states.at(-1)).toBe('ABORTED REMOTE_LOGIN');
  // A logout takes the client out of ABORTED, after which it can log in again.
  await client.logout();
  expect(states.at(-1)).toBe('DISCONNECTED LOGOUT');

  await login();
  // Now the news comes as the answer to the login after the cut, and has to lead to the same final
  // state.
  service.on('UserLogin', (_packet, socket) => socket.send('UserLoginRet', { code: 2 }));
  cutAll();
  await until(() => client.connectionState === 'ABORTED');
  const { length } = service.accesses;
  // Half a minute without another access request shows that the client has stopped trying to
  // reconnect.
  stopClock().advanceTimersByTime(30_000);
  await until(() => service.open.length === 0);
  expect([states.at(-1), service.accesses.length]).toEqual(['ABORTED REMOTE_LOGIN', length]);
});

test('a logout at once ends a login under way; a new login runs on its own', async () => {
  // Keeps the first login waiting with both sockets open, so that the logout meets it halfway.
  service.on('UserLogin');
  const first = client.login({ uid: 'amy2', token: 'old' });
  await until(() => service.open.length === 2);
  client.logoutSync();
  expect(client.connectionState).toBe('DISCONNECTED');
  service.on('UserLogin', (_packet, socket) => socket.send('UserLoginRet', {}));
  const second = client.login({ uid: 'amy2', token: 'new' });
  await expect(first).rejects.toMatchObject({ code: LoginError.LOGIN_ERR_ABORTED_BY_LOGOUT });
  await second;
  await until(() => service.open.length === 2);
  cutAll();
  await until(() => states.at(-2) === 'RECONNECTING INTERRUPTED');
  // One access for each login and one for the reconnection after the cut. The last 'new' shows
  // that the aborted login left no token behind.
  expect(service.accesses.map(({ token }) => token)).toEqual(['old', 'new', 'new']);
});

test('a second login is refused and leaves the running session its token', async () => {
  await login();
  await expect(client.login({ uid: 'tom1', token: 'other' })).rejects.toMatchObject({
    code: LoginError.LOGIN_ERR_ALREADY_LOGIN,
  });
  cutAll();
  await until(() => service.accesses.length === 2);
  // The reconnection asks with the same data as the first login, so nothing of the refused one,
  // neither user nor token, has got into the session.
  expect(service.accesses[1]).toEqual(service.accesses[0]);
});

test.each([
  [1, LoginError.LOGIN_ERR_INVALID_APP_ID],
  [2, LoginError.LOGIN_ERR_INVALID_TOKEN],
  [3, LoginError.LOGIN_ERR_INVALID_TOKEN],
  [4, LoginError.LOGIN_ERR_TOKEN_EXPIRED],
  [5, LoginError.LOGIN_ERR_REJECTED],
])('access code %d makes the login fail with %d', async (code, expected) => {
  service.access = () => ({ code });
  await expect(client.login({ uid: 'amy2' })).rejects.toMatchObject({ code: expected, serverCode: code });
  // A refused access ends the login at once, with no RECONNECTING in between.
  expect(states).toEqual(['CONNECTING LOGIN', 'DISCONNECTED LOGIN_FAILURE']);
  await until(() => service.reports.some(({ name }) => name === 'Link'));
});

test('a renewal is tried five times; when all fail the old token stays in force', async () => {
  stopClock();
  await login();
  const renewed = async (failures: number) => {
    // Refuses the first `failures` requests and lets in those that follow: with 5 all attempts of
    // a renewal fail, with 4 the last one succeeds.
    service.access = () => (failures-- > 0 ? { code: undefined } : {});
    let outcome: unknown;
    void failureOf(client.renewToken('new')).then((failure) => (outcome = failure));
    await until(() => Boolean(vi.advanceTimersByTime(10) && outcome));
    return outcome;
  };
  expect(await renewed(5)).toMatchObject({ code: RenewTokenError.RENEW_TOKEN_ERR_FAILURE });
  cutAll();
  // The four states are CONNECTING, CONNECTED, RECONNECTING and CONNECTED again.
  await until(() => Boolean(vi.advanceTimersByTime(10) && states.length === 4));
  // Index 0 is the login, 1 to 5 are the failed attempts with 'new', and 6 is the reconnection,
  // which uses 'secret' again.
  expect(service.accesses.map(({ token }) => token).slice(5)).toEqual(['new', 'secret']);
  expect(await renewed(4)).toBe('no failure');
});

test('a channel that was left during a cut is left for the service, too', async () => {
  await login();
  const channel = await joined();
  cutAll();
  await until(() => client.connectionState === 'RECONNECTING');
  await channel.leave();
  // The leave was called without a connection, so it has to reach the service on a new socket.
  // `service.open` no longer holds the cut ones, so their old GroupEnter packets don't disturb the
  // next check.
  await until(() => service.open.some((socket) => socket.received('GroupLeave').length === 1));
  expect(service.open.flatMap((socket) => socket.received('GroupEnter'))).toEqual([]);
});

test('a cut after the token has expired lasts until there is another one', async () => {
  await login();
  // Registered before the cut, so that the event can't be missed.
  const expired = new Promise<void>((resolve) => client.on('TokenExpired', resolve));
  service.access = () => ({ code: AccessCode.tokenExpired });
  cutAll();
  await expired;
  await new Promise((resolve) => setTimeout(resolve, 100));
  // The two accesses are the login and one attempt after the cut. With the reconnect interval set
  // to 20, the 100 ms above leave room for more, but the client waits for a new token.
  expect([client.connectionState, service.accesses.length]).toEqual(['RECONNECTING', 2]);
  service.access = () => ({});
  await client.renewToken('new');
  await until(() => client.connectionState === 'CONNECTED');
  expect(service.accesses.at(-1)).toMatchObject({ token: 'new' });
});

test('a login that gets no answer times out', async () => {
  service.on('UserLogin');
  stopClock();
  const failure = failureOf(client.login({ uid: 'amy2' }));
  // Small steps give the asynchronous parts of the login time to run, so that each can start its
  // timer before the clock moves on.
  await until(() => {
    vi.advanceTimersByTime(100);
    return client.connectionState === 'DISCONNECTED';
  });
  expect(await failure).toMatchObject({ code: LoginError.LOGIN_ERR_TIMEOUT });
  expect(states.at(-1)).toBe('DISCONNECTED LOGIN_TIMEOUT');
  await until(() => service.open.length === 0);
});

test('fifty logins leave no socket and no timer behind, whatever was still waiting', async () => {
  // `getTimerCount` sees only timers made on the stopped clock, so it has to be stopped before the
  // first login.
  stopClock();
  service.on('Message');
  for (let round = 0; round < 50; round++) {
    await login();
    const channel = await joined();
    const sent = failureOf(channel.sendMessage({ text: 'never answered' }));
    // Both ways of logging out take turns, and each must end the waiting send with an error
    // instead of leaving it open.
    if (round % 2) client.logoutSync();
    else await client.logout();
    expect(await sent).toMatchObject({ code: 1 });
  }
  await until(() => service.open.length === 0);
  expect(vi.getTimerCount()).toBe(0);
});
