/*
 * Shows the messages in a scrolling log, or a placeholder when there are none. Scrolling is
 * steered from outside: the log hands its element and its scroll events to the scroll object, and
 * shows a button for new messages when that says so.
 */
import { Placeholder } from '../base/Placeholder';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { ChatMessageItem } from './ChatMessageItem';
import type { ChatMessage, ChatPanelProps } from './chat-props';
import type { HistoryScroll } from './useHistoryScroll';

interface ChatHistoryProps extends Pick<ChatPanelProps, 'onSendAgain'> {
  messages: ChatMessage[];
  /**
   * Made by the panel rather than here, as sending a message also calls its followEnd.
   */
  scroll: HistoryScroll;
}

/** What was said. Whoever reads further up is told when something new came below. */
export function ChatHistory({ messages, scroll, onSendAgain }: ChatHistoryProps) {
  // The button for news stands beside the scrolling element, not in it, so it doesn't scroll away
  // with the messages.
  return (
    <div className="chat-lines">
      <div
        ref={scroll.ref}
        className="chat-history"
        role="log"
        aria-label={transI18n('message')}
        tabIndex={0}
        onScroll={scroll.onScroll}
      >
        {messages.map((message) => (
          <ChatMessageItem key={message.id} {...message} {...{ onSendAgain }} />
        ))}
        {!messages.length && <Placeholder placeholderDesc={transI18n('placeholder.empty_chat')} />}
      </div>
      {scroll.hasNews && (
        <button type="button" className="chat-news" onClick={scroll.followEnd}>
          {transI18n('chat.new_messages')}
          <Icon type="down" size={16} />
        </button>
      )}
    </div>
  );
}
