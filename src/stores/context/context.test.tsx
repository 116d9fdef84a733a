import { act, render, renderHook, screen } from '@testing-library/react';
import { observer } from 'mobx-react-lite';
import { expect, test } from 'vitest';
import * as stores from '..';
import { Member } from '../testing/member';
import { useChatContext, useRoomContext } from './class';
import { CoreContext } from './core-context';
import { useMediaContext } from './media';
import { useVideoControlContext } from './tiles';

/** What the classes of an object define. A bound method is another function, kept on the object itself. */
function methodsOf(object: object): unknown[] {
  const parent = Object.getPrototypeOf(object) as object | null;
  if (!parent) return [];
  const members = Object.values(Object.getOwnPropertyDescriptors(parent)).map(({ value }): unknown => value);
  return [...members.filter((member) => typeof member === 'function'), ...methodsOf(parent)];
}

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

test('no hook hands out a method that has lost its store', () => {
  const { store } = Member.offline('amy');
  const { uiStore, roomStore, sceneStore, boardStore, mediaStore, pretestStore } = store;
  const owners = [store, uiStore, roomStore, roomStore.smallClassStore, sceneStore, boardStore, mediaStore];
  const unbound = new Set([...owners, pretestStore].flatMap(methodsOf));
  const hooks = Object.entries(stores)
    .filter(([name]) => name.startsWith('use') && name !== 'useStorageSWContext')
    .map(([, hook]) => hook as () => object);
  const { result } = renderHook(() => hooks.flatMap((hook) => Object.entries(hook())), {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  expect(result.current.map(([name]) => name)).toContain('joinRoom');
  expect(result.current.filter(([, value]) => unbound.has(value)).map(([name]) => name)).toEqual([]);
});

test('whoever chooses a camera that does not open is told', async () => {
  const { store, media, told } = Member.offline('amy');
  media.hold = () => Promise.reject(new Error('in use'));
  const { result } = renderHook(() => useMediaContext(), {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  await result.current.changeDevice('camera', 'other');
  expect(told).toEqual(['toast.media_method_call_failed']);
});
