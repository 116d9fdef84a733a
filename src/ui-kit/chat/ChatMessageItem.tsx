import { memo } from 'react';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import type { ChatMessage } from './chat-props';

/** The sender's role number, as the messages carry it. */
const ASSISTANT = '3';

export const ChatMessageItem = memo(function ChatMessageItem({
  username,
  content,
  role,
  isOwn,
}: Pick<ChatMessage, 'username' | 'content' | 'role' | 'isOwn'>) {
  return (
    <div className={classNames('chat-message', isOwn && 'chat-message-own')}>
      <div className="chat-sender" title={username}>
        {username} {role === ASSISTANT && `(${transI18n('role.assistant')})`}
      </div>
      <div className="chat-bubble">{content}</div>
    </div>
  );
});
