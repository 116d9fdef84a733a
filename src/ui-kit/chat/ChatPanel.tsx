/*
 * Puts together the header, the notice of a muted chat, the history and the input. One scroll
 * object is shared by the history, which reports scrolling to it, and by sending, which moves it
 * to the end.
 */
import type { RefObject } from 'react';
import { IconButton } from '../base/IconButton';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { ChatMessage, ChatPanelProps } from './chat-props';
import { ChatHistory } from './ChatHistory';
import { ChatInput } from './ChatInput';
import { type ReadingPlace, useHistoryScroll } from './useHistoryScroll';

function ChatHeader({
  canChatting = false,
  isHost,
  showCloseIcon,
  onCanChattingChange,
  onCollapse,
}: ChatPanelProps) {
  return (
    <div className="chat-header">
      <h2 className="chat-title">{transI18n('message')}</h2>
      {isHost && (
        <IconButton
          icon={<Icon type={canChatting ? 'chat' : 'chat-off'} />}
          label={transI18n(canChatting ? 'toast.chat_enable' : 'toast.chat_disable')}
          onClick={() => onCanChattingChange?.(canChatting)}
        />
      )}
      {showCloseIcon && (
        <IconButton
          icon={<Icon type="minimise" />}
          label={transI18n('message')}
          aria-expanded
          onClick={() => onCollapse?.()}
        />
      )}
    </div>
  );
}

/**
 * One constant array, because a new [] on each render would look to the scroll hook like a changed
 * list.
 */
const NOTHING: ChatMessage[] = [];

export function ChatPanel({ place, ...props }: ChatPanelProps & { place: RefObject<ReadingPlace> }) {
  const { messages = NOTHING, canChatting = false, isHost = false, isListener = false, chatText } = props;
  const { onText, onSend, onSendAgain, onPullFresh } = props;
  const scroll = useHistoryScroll(messages, place, onPullFresh);
  // Being async, it turns an error thrown by onSend into a rejection, which the input logs.
  const send = async () => {
    await onSend?.();
    // Reached only when onSend succeeded; after a failure the reader stays where they are.
    scroll.followEnd();
  };
  // A listener gets no input at all. For others it is disabled while the chat is muted, except for
  // the host, who can write even then.
  return (
    <>
      <ChatHeader {...props} />
      {!canChatting && (
        <div className="chat-notice" role="status">
          <Icon type="red-caution" size={17} />
          {transI18n('placeholder.enable_chat_muted')}
        </div>
      )}
      <ChatHistory {...{ messages, onSendAgain }} scroll={scroll} />
      {!isListener && <ChatInput {...{ chatText, onText, send }} disabled={!isHost && !canChatting} />}
    </>
  );
}
