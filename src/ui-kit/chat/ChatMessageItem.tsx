/*
 * Draws one message with its sender, its bubble and, for one that hasn't arrived, the state of its
 * delivery. The role mark comes from a lookup by role number, and a failed message offers to be
 * sent again under its messageId.
 */
import { memo } from 'react';
import { type MarkedRole, RoleMark } from '../base/RoleMark';
import { classNames } from '../class-names';
import { useScrollStop } from '../hooks/useScrollStop';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { ChatMessage, ChatPanelProps } from './chat-props';

/** By the sender's role number, as the messages carry it. */
const MARKED = new Map<string | undefined, MarkedRole>([
  ['1', 'teacher'],
  ['3', 'assistant'],
]);

const Sending = () => (
  <Icon
    type="loading"
    size={14}
    className="chat-sending"
    role="img"
    aria-label={transI18n('chat.sending')}
    title={transI18n('chat.sending')}
  />
);

const Unsent = ({ onSendAgain }: { onSendAgain: () => unknown }) => (
  <div className="chat-unsent">
    <Icon type="red-caution" size={14} />
    {transI18n('chat.not_sent')}
    <button type="button" onClick={onSendAgain}>
      {transI18n('chat.send_again')}
    </button>
  </div>
);

/**
 * Memo compares the props one by one, and the history spreads each message into them. A message
 * copied with equal fields isn't drawn again, as long as onSendAgain stays the same function; a
 * new one on each render would redraw the whole list.
 */
export const ChatMessageItem = memo(function ChatMessageItem({
  username,
  content,
  role,
  isOwn,
  delivery,
  messageId = '',
  onSendAgain,
}: ChatMessage & Pick<ChatPanelProps, 'onSendAgain'>) {
  const scrollStop = useScrollStop<HTMLDivElement>(content);
  // Other numbers, or no role at all, give undefined and so no mark.
  const marked = MARKED.get(role);
  return (
    <div className={classNames('chat-message', isOwn && 'chat-message-own')}>
      <div className="chat-sender">
        <bdi className="chat-name" title={username}>
          {username}
        </bdi>
        {marked && <RoleMark role={marked} />}
      </div>
      <div className="chat-said">
        {delivery === 'sending' && <Sending />}
        <div {...scrollStop} className="chat-bubble">
          {content}
        </div>
      </div>
      {delivery === 'failed' && <Unsent onSendAgain={() => onSendAgain?.(messageId)} />}
    </div>
  );
});
