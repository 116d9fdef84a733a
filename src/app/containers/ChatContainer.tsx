import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { useChatContext, useGlobalContext, useRoomContext } from '../../stores';
import { Chat, transI18n, useRoomForm } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { useChatHistory } from './useChatHistory';

/** What is being written, and its way into the class. */
function useDraft() {
  const { sendMessage, addChatMessage } = useChatContext();
  const { addToast } = useGlobalContext();
  const [text, setText] = useState('');
  const send = async () => {
    if (!text.trim()) return;
    setText('');
    try {
      addChatMessage(await sendMessage(text));
    } catch {
      // The store has logged why. Whatever was written meanwhile stays.
      setText((written) => written || text);
      addToast(transI18n('toast.failed_to_send_chat'), 'error');
    }
  };
  return { text, setText, send };
}

/**
 * In full screen and on a phone nothing is beside the board: there the chat starts as a button, else open. Between
 * two changes the user decides.
 */
function useFloating(): boolean {
  const { isFullScreen } = useGlobalContext();
  const isFloating = useRoomForm() !== 'wide' || isFullScreen;
  const { chatCollapse, toggleChatMinimize } = useChatContext();
  const follow = useEffectEvent((collapse: boolean) => {
    if (collapse !== chatCollapse) toggleChatMinimize();
  });
  useEffect(() => follow(isFloating), [isFloating]);
  return isFloating;
}

export const ChatContainer = observer(function ChatContainer() {
  const { isHost, messageList, unreadMessageCount, canChatting, chatCollapse, ...chat } = useChatContext();
  const isFloating = useFloating();
  const { userUuid } = useRoomContext().roomInfo;
  const { text, setText, send } = useDraft();
  const pullHistory = useChatHistory();
  return (
    <Chat
      {...{ isHost, canChatting }}
      uid={userUuid}
      messages={messageList}
      unreadCount={unreadMessageCount}
      collapse={chatCollapse}
      showCloseIcon={isFloating}
      chatText={text}
      onText={setText}
      onSend={send}
      onCollapse={chat.toggleChatMinimize}
      onPullFresh={() => logFailure(pullHistory())}
      onCanChattingChange={(allowed) => logFailure(allowed ? chat.muteChat() : chat.unmuteChat())}
    />
  );
});
