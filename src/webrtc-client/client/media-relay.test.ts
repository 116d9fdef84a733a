/*
 * Runs the media relay of joined clients against the services from realServices and checks it from
 * three sides: the states and progress the client emits, the commands the worker was asked, and
 * the seats taken in each channel. Most tests join "math" as user 1 and relay to "annex" as user
 * 50. Commands add up over a test, so a slice such as `slice(6)` skips the six that a successful
 * start sends and leaves what came after. What happens without a call of the client, such as a
 * lost line or a freed seat, is polled for.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { logger } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import {
  ChannelMediaRelayConfiguration,
  type ChannelMediaInfo,
} from '../signalling/workers/relay/configuration';
import { WORKER_TIMEOUT } from '../signalling/workers/worker-socket';
import { realServices } from './testing/real-services';

const { services, create, join, asked } = realServices();

const PATIENCE = { timeout: 15_000 };

/**
 * The token is made for exactly this channel and uid, which the refusals below rely on. `seconds`
 * limits its life.
 */
const place = async (channelName: string, uid: number, seconds?: number): Promise<ChannelMediaInfo> => ({
  channelName,
  uid,
  token: await services().token('rtc', { channel: channelName, uid }, seconds),
});

function route(source: ChannelMediaInfo, ...destinations: ChannelMediaInfo[]) {
  const configuration = new ChannelMediaRelayConfiguration();
  configuration.setSrcChannelInfo(source);
  for (const destination of destinations) configuration.addDestChannelInfo(destination);
  return configuration;
}

const usualRoute = async () => route(await place('math', 1), await place('annex', 50));

/**
 * Records each state change as one short string: RELAY_STATE_RUNNING with RELAY_OK becomes
 * "RUNNING RELAY_OK". The listener is set before any relay starts, so the first CONNECTING is
 * caught too.
 */
async function teacher() {
  const client = await join('math', 1);
  const states: string[] = [];
  client.on('media-relay-state', (...change) => states.push(change.join(' ').replace('RELAY_STATE_', '')));
  return { client, states };
}

/**
 * A channel that the services have no entry for counts as empty instead of failing the test.
 */
async function seatsIn(channel: string): Promise<number[]> {
  type State = { rtc: { channels: Record<string, { seats: { uid: number }[] } | undefined> } };
  return (
    ((await services().state(channel)) as State).rtc.channels[channel]?.seats.map(({ uid }) => uid) ?? []
  );
}

const commands = async () => (await asked()).map(({ clientRequest }) => clientRequest!.command);

it('walks the worker through its steps, tells each, and reports no token', async () => {
  const reports = vi.spyOn(reporter, 'reportApiInvoke');
  const { client, states } = await teacher();
  const progress: string[] = [];
  client.on('media-relay-progress', (event) => progress.push(event));
  const source = await place('math', 1);
  // "hall" comes without a token and still gets its seat; a forged token is refused in the next
  // test.
  const configuration = route(source, await place('annex', 50), { channelName: 'hall', uid: 60 });
  // An update needs a running relay, and a second start is refused while one runs.
  await expect(client.updateChannelMediaRelay(configuration)).rejects.toThrow('INVALID_OPERATION');
  await client.startChannelMediaRelay(configuration);
  await expect(client.startChannelMediaRelay(configuration)).rejects.toThrow('INVALID_OPERATION');
  expect([await seatsIn('annex'), await seatsIn('hall')]).toEqual([[50], [60]]);
  await client.stopChannelMediaRelay();

  // The lengths must match too, so this also proves that the refused update and the refused second
  // start sent nothing. The first six commands are the start, beginning with a stop of its own;
  // the seventh is the application's stop.
  expect(await asked()).toMatchObject([
    { sdkVersion: '0.0.1', uid: '1', requestId: 1, clientRequest: { command: 'StopPacketTransfer' } },
    { clientRequest: { command: 'SetSdkProfile', type: 'multi_channel' } },
    { clientRequest: { command: 'SetSourceChannel', uid: '0', channelName: 'math' } },
    { clientRequest: { command: 'SetSourceUserId', uid: '1' } },
    { clientRequest: { command: 'SetDestChannel', channelName: ['annex', 'hall'], uid: ['50', '60'] } },
    { clientRequest: { command: 'StartPacketTransfer' } },
    { clientRequest: { command: 'StopPacketTransfer' } },
  ]);
  expect(progress.join()).toBe(
    'NETWORK_CONNECTED,PACKET_JOINED_SRC_CHANNEL,PACKET_JOINED_DEST_CHANNEL,PACKET_SENT_TO_DEST_CHANNEL',
  );
  expect(states).toEqual(['CONNECTING RELAY_OK', 'RUNNING RELAY_OK', 'IDLE RELAY_OK']);
  expect(await seatsIn('annex')).toEqual([]);
  expect(JSON.stringify(reports.mock.calls)).not.toContain(source.token);
});

it('gets into no channel without its token, takes nobody his uid, and starts again after a stop', async () => {
  const { client } = await teacher();
  await join('annex', 2);
  const [source, annex] = [await place('math', 1), await place('annex', 50)];
  // In turn: the source with the token of the destination, the destination with that of the
  // source, a uid other than the one its token was made for, a uid whose owner sits in the channel
  // already, and no destination at all.
  const cases = [
    [route({ ...source, token: annex.token }, annex), 'CROSS_CHANNEL_FAILED_JOIN_SEC'],
    [route(source, { ...annex, token: source.token }), 'CROSS_CHANNEL_FAILED_JOIN_DEST'],
    [route(source, { ...annex, uid: 51 }), 'CROSS_CHANNEL_FAILED_JOIN_DEST'],
    [route(source, await place('annex', 2)), 'CROSS_CHANNEL_FAILED_JOIN_DEST'],
    [route(source), 'INVALID_PARAMS'],
  ] as const;
  for (const [configuration, code] of cases) {
    await expect(client.startChannelMediaRelay(configuration)).rejects.toMatchObject({ code });
    // After a failed start the next one needs a stop first; without it the following case would
    // fail for the wrong reason.
    await client.stopChannelMediaRelay();
  }
  await client.startChannelMediaRelay(route(source, annex));
  const forged = route(source, { channelName: 'hall', uid: 60, token: 'forged' });
  await expect(client.updateChannelMediaRelay(forged)).rejects.toThrow('CROSS_CHANNEL_SERVER_ERROR_RESPONSE');
  // The refused update leaves the running relay as it was: 50 keeps its seat in "annex", and
  // "hall" stays empty.
  expect([await seatsIn('annex'), await seatsIn('hall')]).toEqual([[2, 50], []]);
  await client.leave();
  await expect.poll(() => seatsIn('annex'), PATIENCE).toEqual([2]);
});

it('goes back to idle with a stop when no worker was found', async () => {
  const { client, states } = await teacher();
  // The outer code is 0 and the error stands inside json_body, so the request itself succeeds and
  // the failure has to be found in its content.
  const body = { code: 0, json_body: '{"code":404}' };
  await services().stage({ match: 'POST /api/v1?action=uap', body });
  await expect(client.startChannelMediaRelay(await usualRoute())).rejects.toThrow('app center error');
  await client.stopChannelMediaRelay();
  expect(states).toEqual(['CONNECTING RELAY_OK', 'IDLE RELAY_OK']);
  // This client has never joined. Its configuration passes the check, and the refusal comes when
  // the relay client is to be made.
  await expect(create().startChannelMediaRelay(await usualRoute())).rejects.toThrow('not joined');
});

it('outlasts a cut line unnoticed, and sets up again what the worker has forgotten', async () => {
  const { client, states } = await teacher();
  const left = vi.fn<() => void>();
  (await join('annex', 2)).on('user-left', left);
  await client.startChannelMediaRelay(await usualRoute());
  const cut = () => services().drop('rtc', { room: 'math', user: 'worker' });
  await cut();
  // A lone Reconnect after the six commands of the start: the relay was resumed, not set up again.
  await expect.poll(async () => (await commands()).slice(6), PATIENCE).toEqual(['Reconnect']);
  await client.updateChannelMediaRelay(await usualRoute());
  expect(left).not.toHaveBeenCalled();

  await services().configure({ graceSeconds: 0 });
  await cut();
  // Eight commands are there by now: six of the start, the Reconnect and one of the update. The
  // seven awaited fit a Reconnect that no longer helps, followed by the six steps of a new setup.
  await expect.poll(async () => (await commands()).slice(8), PATIENCE).toHaveLength(7);
  await services().configure({ graceSeconds: 20 });
  expect(await seatsIn('annex')).toEqual([2, 50]);
  expect(states).toEqual(['CONNECTING RELAY_OK', 'RUNNING RELAY_OK']);
});

it('waits for a line that stays away for longer than an answer may take', async () => {
  const away = WORKER_TIMEOUT + 5000;
  // With both values the same, the first wait before a retry is already the full `away`, five
  // seconds longer than WORKER_TIMEOUT.
  const websocketRetryConfig = { timeout: away, maxRetryTimeout: away };
  const client = await join('math', 1, create({ websocketRetryConfig }));
  await client.startChannelMediaRelay(await usualRoute());
  const debug = vi.spyOn(logger, 'debug');
  // Only the timeouts are faked, and they still move on with real time, so the connection and the
  // polling keep working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await services().drop('rtc', { room: 'math', user: 'worker' });
  // The retry timer must be running before the clock jumps; otherwise the jump would pass before
  // there is anything to fire.
  await expect.poll(() => debug.mock.calls.join(), PATIENCE).toContain(`wait ${away}ms`);
  await vi.advanceTimersByTimeAsync(away);
  expect(client._channelMediaRelayClient!.state).toBe('RELAY_STATE_RUNNING');
  await expect.poll(async () => (await commands()).slice(6), PATIENCE).toEqual(['Reconnect']);
});

it('fails when the owner of the uid comes, and when a token ends', async () => {
  const { client, states } = await teacher();
  await client.startChannelMediaRelay(await usualRoute());
  // The real user 50 takes the seat that the relay held under his uid. After the stop the channel
  // still lists 50, now as himself.
  await join('annex', 50);
  await expect.poll(() => states.at(-1), PATIENCE).toBe('FAILURE DEST_CHANNEL_LOST');
  await client.stopChannelMediaRelay();
  expect(await seatsIn('annex')).toEqual([50]);

  const source = await place('math', 1, 600);
  await client.startChannelMediaRelay(route(source, await place('hall', 60)));
  // 601,000 ms is one second more than the 600 seconds that the source token lives. The update
  // still goes through, and the failure arrives afterwards as a state.
  await services().shiftClock(601_000);
  await client.updateChannelMediaRelay(route(source, await place('hall', 60)));
  await expect.poll(() => states.at(-1), PATIENCE).toBe('FAILURE SRC_TOKEN_EXPIRED');
  await services().shiftClock(0);
  expect(await seatsIn('hall')).toEqual([]);
});
