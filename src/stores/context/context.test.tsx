import { act, render, screen } from '@testing-library/react';
import { observer } from 'mobx-react-lite';
import { expect, test } from 'vitest';
import { Member } from '../testing/member';
import { useChatContext, useRoomContext } from './class';
import { CoreContext } from './core-context';
import { useVideoControlContext } from './tiles';

test('a screen redraws when the class changes, and keeps the functions it was handed', () => {
  const { store } = Member.offline('amy');
  const joins = new Set<unknown>();
  const clicks = new Set<unknown>();
  const Chat = observer(() => {
    const { messageList, unreadMessageCount } = useChatContext();
    joins.add(useRoomContext().joinRoom);
    clicks.add(useVideoControlContext().onCameraClick);
    return <p>{`${messageList.map(({ content }) => content).join()} ${unreadMessageCount}`}</p>;
  });
  render(
    <CoreContext value={store}>
      <Chat />
    </CoreContext>,
  );
  const say = (text: string) =>
    act(() => {
      store.roomStore.addChatMessage({ id: 'tom1', ts: 0, text, messageId: text });
      store.roomStore.incrementUnreadMessageCount();
    });
  say('hello');
  say('again');
  expect(screen.getByText('hello,again 2')).toBeTruthy();
  expect([joins.size, clicks.size]).toEqual([1, 1]);
  // Opening the panel means reading it.
  act(() => store.uiStore.toggleChatMinimize());
  act(() => store.uiStore.toggleChatMinimize());
  expect(screen.getByText('hello,again 0')).toBeTruthy();
});
