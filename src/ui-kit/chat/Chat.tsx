/*
 * Switches between the chat panel and its small button, as collapse says. Each side sits in a
 * Presence of its own, which keeps it mounted until its closing animation is over. The owner holds
 * messages, text and collapse; only the reading place is kept here.
 */
import { Presence } from 'radix-ui/internal';
import { useRef } from 'react';
import { classNames } from '../class-names';
import { ChatMinButton } from './ChatMinButton';
import { ChatPanel } from './ChatPanel';
import type { ChatProps } from './chat-props';
import { AT_END } from './useHistoryScroll';

/** The chat of the room, or the button that opens it. For a moment both are seen, while one gives way. */
export function Chat({
  messages,
  canChatting,
  isHost,
  isListener,
  chatText,
  showCloseIcon = false,
  unreadCount = 0,
  collapse = false,
  uid: _uid,
  onCanChattingChange,
  onText,
  onSend,
  onSendAgain,
  onCollapse,
  onPullFresh,
  className,
  ...rest
}: ChatProps) {
  // Held above the panel, which unmounts when collapsed, so that the place in the history is still
  // known when it opens again.
  const place = useRef(AT_END);
  const state = { messages, canChatting, isHost, isListener, chatText, showCloseIcon };
  const events = { onCanChattingChange, onText, onSend, onSendAgain, onCollapse, onPullFresh };
  // During the change both sides are in the page; inert keeps focus and clicks from the one that
  // is leaving.
  const stateOf = (isOpen: boolean) => ({ inert: !isOpen, 'data-state': isOpen ? 'open' : 'closed' });
  return (
    <>
      <Presence.Root present={collapse}>
        <div {...rest} {...stateOf(collapse)} className={classNames('chat-min', className)} data-covers-board>
          <ChatMinButton {...{ unreadCount, onCollapse }} />
        </div>
      </Presence.Root>
      <Presence.Root present={!collapse}>
        <section
          {...stateOf(!collapse)}
          className={classNames('chat', showCloseIcon && 'chat-floating')}
          data-covers-board
        >
          <ChatPanel {...state} {...events} place={place} />
        </section>
      </Presence.Root>
    </>
  );
}
