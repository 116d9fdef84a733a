import type { EduChannelMessage } from '../../wire/room';
import { GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import type { EduDataController } from './data-controller';
import { MessageSerializer } from './message-reader';
import type { ChannelText } from './rtm-wrapper';

/** A burst of messages is applied in one run, this long after its first one. */
const BURST_MS = 500;

/** Format of the messages of a room's channel. */
const VERSION = 1;

function takeIn(data: EduDataController, text: string): void {
  const message = MessageSerializer.readMessage(text) as EduChannelMessage | null;
  if (!message) {
    EduLogger.warn('[room] ChannelMessage is invalid');
    return;
  }
  EduLogger.info('[EDU-STATE] Raw ChannelMessage, res: ', text);
  if (message.version !== VERSION) {
    EduLogger.warn('using old version');
    return;
  }
  EduLogger.debug('[EDU-STATE] [ClassRoom Manager] appendBuffer in Raw Message ', message.sequence);
  data.appendBuffer({ seqId: message.sequence, cmd: message.cmd, data: message.data });
  data.asyncBatchUpdateData(BURST_MS);
}

/** Hands the messages of a room's channel to its data. One that can't be read is lost, not the next. */
export const channelIntake =
  (roomUuid: string, data: EduDataController) =>
  ({ channelName, message }: ChannelText): void => {
    EduLogger.debug('[EDU-STATE] [ClassRoom Manager] [rtm] ChannelMessage channelName', channelName);
    if (channelName !== roomUuid) return;
    try {
      takeIn(data, message.text ?? '');
    } catch (cause) {
      const error = GenericErrorWrapper(cause);
      EduLogger.error('[EDU-STATE] onChannelMessageHandler: === :begin');
      EduLogger.error(`[EDU-STATE] onChannelMessageHandler, code: ${error.code} message: ${error.message}`);
      EduLogger.error(cause);
      EduLogger.error('[EDU-STATE] onChannelMessageHandler: === :end');
    }
  };
