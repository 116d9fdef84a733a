/** The client's operations of the relay into other channels. Loaded with the first of them. */
import { ClientEvent, ErrorCode, errorText, logger, OrvanaRTCError } from '../foundation';
import type { ApiName } from '../foundation/reporting/api-names';
import {
  ChannelMediaRelayConfiguration,
  type ChannelMediaInfo,
} from '../signalling/workers/relay/configuration';
import { ChannelMediaRelayClient } from '../signalling/workers/relay/relay-client';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

/**
 * Takes unknown because an application without type checks can pass anything. The class is tested
 * first, since the other two checks call its methods.
 */
function checkChannelMediaRelayConfiguration(configuration: unknown): void {
  const refuse = (text: string) => new OrvanaRTCError(ErrorCode.INVALID_PARAMS, text);
  if (!(configuration instanceof ChannelMediaRelayConfiguration))
    throw refuse('the configuration is made by createChannelMediaRelayConfiguration');
  if (!configuration.getSrcChannelMediaInfo()) throw refuse('the configuration has no source channel');
  if (!configuration.getDestChannelMediaInfo().size)
    throw refuse('the configuration has no destination channel');
}

/** Without the tokens. */
function reportable(configuration: unknown): unknown[] {
  // This runs before the configuration is checked, while the arguments of `run` are put together.
  // Throwing here would escape the report and the rejected promise, so a wrong value is reported
  // as null.
  if (!(configuration instanceof ChannelMediaRelayConfiguration)) return [null];
  const shown = (info?: ChannelMediaInfo) =>
    info && { channelName: info.channelName, uid: info.uid, token: null };
  const destChannelMediaInfos = [...configuration.getDestChannelMediaInfo().values()].map(shown);
  return [{ srcChannelMediaInfo: shown(configuration.getSrcChannelMediaInfo()), destChannelMediaInfos }];
}

/** The client's one; it lives until the client resets. */
function createChannelMediaRelayClient(client: OrvanaRTCClient): ChannelMediaRelayClient {
  if (client._channelMediaRelayClient) return client._channelMediaRelayClient;
  const { _joinInfo: joinInfo, _config: config } = client;
  // Only creation needs the join; an existing relay is returned before this. The relay keeps the
  // joinInfo it is given here, which is why it must not outlive the join and is dropped on reset.
  if (!joinInfo) throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'can not relay media, not joined');
  const relay = new ChannelMediaRelayClient(
    joinInfo,
    config.websocketRetryConfig ?? {},
    config.httpRetryConfig ?? {},
  );
  relay.on('state', (...change) => client.emit(ClientEvent.MEDIA_RELAY_STATE, ...change));
  relay.on('event', (event) => client.emit(ClientEvent.MEDIA_RELAY_PROGRESS, event));
  // Clearing the field lets a relay in the next join be built with that join's own joinInfo.
  client._undoOnReset.push(() => {
    relay.dispose();
    client._channelMediaRelayClient = undefined;
  });
  return (client._channelMediaRelayClient = relay);
}

const run = (
  client: OrvanaRTCClient,
  name: keyof typeof ApiName,
  options: unknown[],
  work: () => Promise<void>,
): Promise<void> =>
  reported(client, name, options, work).catch((error: unknown) => {
    logger.error(`[${client._clientId}]`, errorText(error));
    throw error;
  });

export const startChannelMediaRelay = (
  client: OrvanaRTCClient,
  configuration: ChannelMediaRelayConfiguration,
): Promise<void> =>
  run(client, 'START_CHANNEL_MEDIA_RELAY', reportable(configuration), async () => {
    // Checked inside the work, so a bad configuration is reported as a failed call and rejects
    // instead of throwing at the caller. It also comes before a relay client is made.
    checkChannelMediaRelayConfiguration(configuration);
    await createChannelMediaRelayClient(client).startChannelMediaRelay(configuration);
  });

export const updateChannelMediaRelay = (
  client: OrvanaRTCClient,
  configuration: ChannelMediaRelayConfiguration,
): Promise<void> =>
  run(client, 'UPDATE_CHANNEL_MEDIA_RELAY', reportable(configuration), async () => {
    checkChannelMediaRelayConfiguration(configuration);
    // Without a relay so far this makes an idle one, and the refusal then comes from the relay
    // client itself, as INVALID_OPERATION.
    await createChannelMediaRelayClient(client).updateChannelMediaRelay(configuration);
  });

/** What never ran is stopped already. */
export const stopChannelMediaRelay = (client: OrvanaRTCClient): Promise<void> =>
  run(client, 'STOP_CHANNEL_MEDIA_RELAY', [], async () =>
    client._channelMediaRelayClient?.stopChannelMediaRelay(),
  );
