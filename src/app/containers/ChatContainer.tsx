import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { useChatContext, useGlobalContext, useRoomContext } from '../../stores';
import { Chat, transI18n } from '../../ui-kit';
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

/** In full screen the chat starts as a button, else open; between two changes the user decides. */
function useCollapseInFullScreen() {
  const { isFullScreen } = useGlobalContext();
  const { chatCollapse, toggleChatMinimize } = useChatContext();
  const follow = useEffectEvent((collapse: boolean) => {
    if (collapse !== chatCollapse) toggleChatMinimize();
  });
  useEffect(() => follow(isFullScreen), [isFullScreen]);
}

export const ChatContainer = observer(function ChatContainer() {
  const { isHost, messageList, unreadMessageCount, canChatting, chatCollapse, ...chat } = useChatContext();
  const { isFullScreen } = useGlobalContext();
  const { userUuid } = useRoomContext().roomInfo;
  const { text, setText, send } = useDraft();
  const pullHistory = useChatHistory();
  useCollapseInFullScreen();
  return (
    <Chat
      {...{ isHost, canChatting }}
      uid={userUuid}
      messages={messageList}
      unreadCount={unreadMessageCount}
      collapse={chatCollapse}
      showCloseIcon={isFullScreen}
      chatText={text}
      onText={setText}
      onSend={send}
      onCollapse={chat.toggleChatMinimize}
      onPullFresh={() => logFailure(pullHistory())}
      onCanChattingChange={(allowed) => logFailure(allowed ? chat.muteChat() : chat.unmuteChat())}
    />
  );
});
