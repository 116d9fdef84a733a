/*
 * Builds the `clientRequest` part of a message to the worker out of the relay's configuration. The
 * command decides what is read: the source commands take the one source, the destination commands
 * turn the map into parallel lists, and the others read nothing. A missing source or configuration
 * throws here, while the message is still being made.
 */
import { ErrorCode, OrvanaRTCError } from '../../../foundation';
import { sameNames } from '../../../foundation/names';
import type { ChannelMediaInfo, ChannelMediaRelayConfiguration } from './configuration';

export const RelayCommand = sameNames(
  'SetSdkProfile',
  'SetSourceChannel',
  'SetSourceUserId',
  'SetDestChannel',
  'StartPacketTransfer',
  'UpdateDestChannel',
  'StopPacketTransfer',
  'Reconnect',
);
export type RelayCommand = keyof typeof RelayCommand;

function sourceOf(configuration?: ChannelMediaRelayConfiguration): ChannelMediaInfo {
  const source = configuration?.getSrcChannelMediaInfo();
  if (!source) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find source config');
  return source;
}

/**
 * The lists belong together by index, in the order of the map. Destinations `a` (uid 5, no token)
 * and `b` (uid 0, token `t`) give names `a`, `b`, uids `'5'`, `'0'` and tokens `appId`, `t`. An
 * empty map passes and gives three empty lists.
 */
function destinationsOf(appId: string, configuration?: ChannelMediaRelayConfiguration) {
  if (!configuration) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find dest config');
  const all = [...configuration.getDestChannelMediaInfo().values()];
  return {
    channelName: all.map(({ channelName }) => channelName),
    uid: all.map(({ uid }) => String(uid)),
    token: all.map(({ token }) => token || appId),
  };
}

/** What a message of this type asks of the worker. */
export function clientRequestOf(
  command: RelayCommand,
  appId: string,
  configuration?: ChannelMediaRelayConfiguration,
): { command: RelayCommand; [field: string]: unknown } {
  switch (command) {
    case RelayCommand.SetSdkProfile:
      return { command, type: 'multi_channel' };
    case RelayCommand.SetSourceChannel: {
      const { channelName, token } = sourceOf(configuration);
      // `||` lets an empty token give way to the app id just as a missing one does. The source's
      // own uid is not used here but follows with `SetSourceUserId`.
      return { command, uid: '0', channelName, token: token || appId };
    }
    case RelayCommand.SetSourceUserId:
      return { command, uid: String(sourceOf(configuration).uid) };
    case RelayCommand.SetDestChannel:
    case RelayCommand.UpdateDestChannel:
      return { command, ...destinationsOf(appId, configuration) };
    default:
      return { command };
  }
}
