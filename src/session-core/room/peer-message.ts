/*
 * Parses a peer message's text and, if its version matches, emits it on the given emitter as a
 * chat or a custom message event. Unreadable text and other versions end in a logged warning, and
 * a command that matches neither branch passes without an event.
 */
import type { Emitter } from '../../base/emitter';
import type { EduPeerMessage } from '../../wire/room';
import { EduPeerMessageCmdType } from '../enums';
import { EduLogger } from '../logging/logger';
import type { EduManagerEvents } from './events';
import { MessageSerializer } from './message-reader';

const VERSION = 1;

/** Turns a message to this user alone into an event. */
export function readPeerMessage(text: string, events: Emitter<EduManagerEvents>): void {
  const envelope = MessageSerializer.readMessage(text) as EduPeerMessage | null;
  if (!envelope) {
    EduLogger.warn('[room] edu-manager is invalid');
    return;
  }
  const { cmd, version, requestId, data } = envelope;
  EduLogger.info('Raw MessageFromPeer peer cmd', cmd);
  // Checked before `data` is interpreted. The comparison is strict, so a missing version or the
  // text '1' is refused just as 2 is.
  if (version !== VERSION) {
    EduLogger.warn('received old version', requestId, data, cmd);
    return;
  }
  if (cmd === EduPeerMessageCmdType.peer) {
    EduLogger.info(`custom chat message, PeerMessage.${cmd}: `, data, requestId);
    events.emit('user-chat-message', { message: MessageSerializer.getEduTextMessage(data) });
  } else if (cmd === EduPeerMessageCmdType.customMessage) {
    EduLogger.info(`subscribe custom，PeerMessage.${cmd}: `, data);
    const message = MessageSerializer.getEduCustomMessage(data);
    EduLogger.info('custom peer message, user-message', message);
    events.emit('user-message', { message });
  }
}
