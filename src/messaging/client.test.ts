/*
 * Plays whole scenes with one or two clients against the real service: talk in a channel, a double
 * login, calls, renewed tokens, changed options, presence and timers that hardly fire. Events are
 * collected in arrays, and the tests poll these until the expected order is there, because the
 * notices come on their own time. A cut line is made with `control`, and an expired token with a
 * shifted clock of the service.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { GetMembersError, type RemoteInvitation, RenewTokenError, RtmSdk } from './index';
import { withRealService } from './testing/real-service';
import { bothSlots, until } from './testing/scripted-service';

// Two people and the real service.

const { services, tokenOf, loggedIn, joined, control } = withRealService({ GRACE_SECONDS: '2' });

// Stubs, spies, fake timers and the shifted clock would otherwise carry over into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
  services().host.shiftClock(0);
});

const SOON = { timeout: 15_000 };

test('two people talk in a channel of any name, also after a cut', async () => {
  // Full of characters that have a meaning in a URL, so a name that is put into one unescaped
  // would not arrive whole.
  const room = 'a,b/{c}?#%..';
  const tom = await joined('tom1', room);
  const amy = await joined('x', room);
  await tom.channel.sendMessage({ text: 'hello' });
  await amy.channel.sendMessage({ text: 'hi' });
  // Nobody hears their own messages, and only the one who was there first hears of a join.
  await expect.poll(() => [tom.heard, amy.heard]).toEqual([['x joined', 'x: hi'], ['tom1: hello']]);

  await control('drop', { service: 'rtm', room, user: 'x', hold: 200 });
  await expect.poll(() => amy.states.at(-1)).toBe('RECONNECTING INTERRUPTED');
  // Not awaited yet: the promise stays open until the line is back, which is what the next step
  // waits for.
  const late = amy.channel.sendMessage({ text: 'written while cut off' });
  await expect.poll(() => amy.states.at(-1)).toBe('CONNECTED LOGIN_SUCCESS');
  await late;
  await tom.channel.sendMessage({ text: 'welcome back' });
  await expect.poll(() => amy.heard.at(-1)).toBe('tom1: welcome back');
  await amy.client.logout();
  // Had the short cut counted as leaving, there would be another 'x left' and 'x joined' between
  // these two.
  await expect.poll(() => tom.heard.slice(2)).toEqual(['x: written while cut off', 'x left']);
});

test('the second login of an account throws the first out, and the two leave it at that', async () => {
  const first = await joined('amy2', 'math4');
  const second = await joined('amy2', 'math4');
  await expect.poll(() => first.states.at(-1)).toBe('ABORTED REMOTE_LOGIN');
  // Ten times the pause between two attempts.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // The same state after the pause shows that the first client did not try to get back in.
  expect(first.states.at(-1)).toBe('ABORTED REMOTE_LOGIN');
  expect(second.states).toEqual(['CONNECTING LOGIN', 'CONNECTED LOGIN_SUCCESS']);
  await first.client.logout();
  expect(first.states.at(-1)).toBe('DISCONNECTED LOGOUT');
});

test('a call is offered, accepted and confirmed; another one is taken back', async () => {
  const tom = (await loggedIn('tom1')).client;
  const amy = (await loggedIn('amy2')).client;
  const calls: RemoteInvitation[] = [];
  const heard: string[] = [];
  amy.on('RemoteInvitationReceived', (call) => {
    calls.push(
      call.on('accepted', () => heard.push('confirmed')).on('canceled', () => heard.push('canceled')),
    );
  });
  const call = tom.createLocalInvitation('amy2').on('accepted', (answer) => heard.push(answer));
  call.content = 'math?';
  await call.send();
  await expect.poll(() => calls[0]?.content).toBe('math?');
  // Only she can take it.
  const { callId, channelId } = call;
  // The caller tries to accept his own call in her name. The list below starts with her 'yes', so
  // this message set off no event.
  const forged = { peerId: 'amy2', callId, channelId, type: 'CallAccept', isAcceptAck: true } as const;
  await tom.session!.sender.sendInvitationMessage(forged);
  await calls[0]!.accept('yes');
  await expect.poll(() => heard).toEqual(['yes', 'confirmed']);
  // A call that has been accepted can't be canceled any more.
  await expect(call.cancel()).rejects.toMatchObject({ code: 4 });

  const second = tom.createLocalInvitation('amy2');
  await second.send();
  await second.cancel();
  await expect.poll(() => heard.at(-1)).toBe('canceled');
});

test('a new token takes the place of the old one only when it is good', async () => {
  const { client } = await loggedIn('amy2');
  const bad = client.renewToken('x.y');
  await expect(bad).rejects.toMatchObject({ code: RenewTokenError.RENEW_TOKEN_ERR_INVALID_TOKEN });
  // A lifetime of -1 makes a token that has run out before it is used.
  const expired = client.renewToken(tokenOf('amy2', -1));
  await expect(expired).rejects.toMatchObject({ code: RenewTokenError.RENEW_TOKEN_ERR_TOKEN_EXPIRED });
  await client.renewToken(tokenOf('amy2'));
  await client.logout();
  // The token of the renewal is still there.
  await client.login({ uid: 'amy2' });
});

test('changed options hold for the next login, and what a change leaves out stays', async () => {
  const { client } = await loggedIn('amy2');
  await client.logout();
  const printed = vi.spyOn(console, 'info').mockImplementation(() => {});
  const sent = vi.spyOn(globalThis, 'fetch');
  // Taken off the client on purpose: both must work when called without it as `this`.
  const { setParameters, updateConfig } = client;
  setParameters({ enableLogUpload: true });
  // Says nothing of the log upload, which must still be on in the request of the next login.
  updateConfig({ logFilter: RtmSdk.LOG_FILTER_INFO });
  await client.login({ uid: 'amy2' });
  expect(printed).toHaveBeenCalledWith('[RtmClient]', 'RTM Client logging in as amy2');
  expect(sent.mock.calls[0]![1]!.body).toContain('enableLogUpload=true');

  // Made while logged in, and it shows at once: the logout that follows prints nothing.
  setParameters({ logFilter: RtmSdk.LOG_FILTER_OFF });
  printed.mockClear();
  await client.logout();
  expect(printed).not.toHaveBeenCalled();
});

test('online state, member count and member list follow a login, a lost line and a logout', async () => {
  const tom = await joined('tom1', 'hall');
  await expect.poll(() => tom.channel.memberCount, SOON).toBe(1);
  const counts: number[] = [];
  const states: (string | undefined)[] = [];
  tom.channel.on('MemberCountUpdated', (count) => counts.push(count));
  // Takes only kim2 out of each event; one that doesn't name her would add undefined to the list.
  tom.client.on('PeersOnlineStatusChanged', ({ kim2 }) => states.push(kim2));
  await tom.client.subscribePeersOnlineStatus(['kim2']);
  // Subscribing gives the present state first, although nothing has changed.
  await expect.poll(() => states, SOON).toEqual(['OFFLINE']);

  const kim = await joined('kim2', 'hall');
  await expect.poll(() => kim.channel.memberCount, SOON).toBe(2);
  expect(await kim.client.queryPeersOnlineStatus(['tom1', 'zoe2'])).toEqual({ tom1: true, zoe2: false });
  // A channel without members is counted as 0 and not left out.
  expect(await kim.client.getChannelMemberCount(['hall', 'empty'])).toEqual({ hall: 2, empty: 0 });
  expect(await kim.client.session!.requestChannelMemberList('hall')).toEqual(['tom1', 'kim2']);
  await expect(kim.client.session!.requestChannelMemberList('empty')).rejects.toMatchObject({
    code: GetMembersError.GET_MEMBERS_ERR_NOT_IN_CHANNEL,
  });

  // The hold of 2500 outlasts the grace of 2 seconds, so UNREACHABLE turns into OFFLINE and she
  // drops out of the count until she is back.
  await control('drop', { service: 'rtm', room: 'hall', user: 'kim2', hold: 2500 });
  await expect.poll(() => states.at(-1), SOON).toBe('OFFLINE');
  await expect.poll(() => kim.states.at(-1), SOON).toBe('CONNECTED LOGIN_SUCCESS');
  await kim.client.logout();
  // The counts are her join, the lost line, her return and her logout. The 1 from before is
  // missing, as the listener was added after it.
  await expect
    .poll(() => [states, counts], SOON)
    .toEqual([
      ['OFFLINE', 'ONLINE', 'UNREACHABLE', 'OFFLINE', 'ONLINE', 'OFFLINE'],
      [2, 1, 2, 1],
    ]);
});

test('a hidden tab, whose timers fire once a minute, stays connected, and hears when its token expires', async () => {
  // Date is not faked. `setTimeout` is, so whatever waits on it moves only when the test advances
  // the time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  // The client waits with intervals, the service with timeouts.
  const { setInterval } = globalThis;
  // Calls the function saved above; looking it up again here would find the stub and never end. An
  // interval of 1000 ms becomes one of 60,000, while a longer one stays as it is.
  vi.stubGlobal('setInterval', (run: () => void, ms: number) => setInterval(run, Math.max(ms, 60_000)));
  const { client, states } = await loggedIn('amy2', tokenOf('amy2', 600));
  await bothSlots(client);
  const onExpiry = vi.fn<() => void>();
  client.on('TokenExpired', onExpiry);
  // Shifts the service's clock by 700 seconds, past the token's 600.
  services().host.shiftClock(700_000);
  const answers = () =>
    services()
      .host.control.receivedSince('rtm', 0)
      .filter((packet) => JSON.stringify(packet).includes('"Pong"'));
  // Eight rounds of 7000 ms are 56,000 ms, less than the shortest interval that the client can
  // have now. Staying connected therefore can't depend on its intervals.
  for (let round = 1; round <= 8; round++) {
    vi.advanceTimersByTime(7000);
    // Each round must bring two more "Pong" packets before the time moves on, so the service never
    // gets ahead of the answers.
    await until(() => answers().length === 2 * round);
  }
  expect(states).toEqual(['CONNECTING LOGIN', 'CONNECTED LOGIN_SUCCESS']);
  expect(onExpiry).toHaveBeenCalledOnce();
});
