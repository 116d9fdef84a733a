import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { EduRoleTypeEnum } from '../../session-core/enums';
import { useChatContext, useGlobalContext, useRoomContext } from '../../stores';
import { Chat, useRoomForm } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { useChatHistory } from './useChatHistory';

/** What is being written, and its way into the class. */
function useDraft() {
  const { say } = useChatContext();
  const [text, setText] = useState('');
  const send = () => {
    if (!text.trim()) return;
    setText('');
    void say(text);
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
    // A tablet's keyboard may leave the room as low as on a phone: who writes goes on.
    const isWriting = !isFullScreen && document.activeElement?.matches('.chat-text');
    if (collapse !== chatCollapse && !isWriting) toggleChatMinimize();
  });
  useEffect(() => follow(isFloating), [isFloating]);
  return isFloating;
}

export const ChatContainer = observer(function ChatContainer() {
  const { isHost, messageList, unreadMessageCount, canChatting, chatCollapse, ...chat } = useChatContext();
  const isFloating = useFloating();
  const { userUuid, userRole } = useRoomContext().roomInfo;
  const { text, setText, send } = useDraft();
  const pullHistory = useChatHistory();
  return (
    <Chat
      {...{ isHost, canChatting }}
      isListener={userRole === EduRoleTypeEnum.invisible}
      uid={userUuid}
      messages={messageList}
      unreadCount={unreadMessageCount}
      collapse={chatCollapse}
      showCloseIcon={isFloating}
      chatText={text}
      onText={setText}
      onSend={send}
      onSendAgain={chat.sayAgain}
      onCollapse={chat.toggleChatMinimize}
      onPullFresh={() => logFailure(pullHistory())}
      onCanChattingChange={(allowed) => logFailure(allowed ? chat.muteChat() : chat.unmuteChat())}
    />
  );
});
