import { IconButton } from '../base/IconButton';
import { Placeholder } from '../base/Placeholder';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { ChatInput } from './ChatInput';
import { ChatMessageItem } from './ChatMessageItem';
import type { ChatPanelProps } from './chat-props';
import { useHistoryScroll } from './useHistoryScroll';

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

export function ChatPanel(props: ChatPanelProps) {
  const { messages = [], canChatting = false, isHost = false, chatText, onText, onSend, onPullFresh } = props;
  const history = useHistoryScroll(messages, onPullFresh);
  const send = async () => {
    await onSend?.();
    history.followEnd();
  };
  return (
    <>
      <ChatHeader {...props} />
      {!canChatting && (
        <div className="chat-notice" role="status">
          <Icon type="red-caution" size={17} />
          {transI18n('placeholder.enable_chat_muted')}
        </div>
      )}
      <div
        ref={history.ref}
        className="chat-history"
        role="log"
        aria-label={transI18n('message')}
        tabIndex={0}
        onScroll={history.onScroll}
      >
        {messages.map((message) => (
          <ChatMessageItem key={message.id} {...message} />
        ))}
        {!messages.length && <Placeholder placeholderDesc={transI18n('placeholder.empty_chat')} />}
      </div>
      <ChatInput {...{ chatText, onText, send }} disabled={!isHost && !canChatting} />
    </>
  );
}
