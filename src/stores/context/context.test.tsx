/*
 * Tests the context hooks on the stores of members that are offline, handed straight to
 * CoreContext without the provider that would make its own. It covers what a component relies on:
 * redraws when a store changes, functions that stay the same between renders, methods that keep
 * their store, and a message to the user when an operation fails. The failure tests read the
 * member's told list, which must hold exactly the expected messages in order.
 */
import { act, render, renderHook, screen } from '@testing-library/react';
import { observer } from 'mobx-react-lite';
import type { PropsWithChildren } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import * as stores from '..';
import { globalStorage } from '../../services/storage';
import { MediaService } from '../../session-core/media/media-service';
import { FakeRtc } from '../../session-core/testing/rtc';
import { ReplyCode, Role } from '../../wire/rest';
import { Member } from '../testing/member';
import {
  useChatContext,
  useHandsUpContext,
  usePrivateChatContext,
  useRecordingContext,
  useRoomContext,
  useUserListContext,
} from './class';
import { CoreContext } from './core-context';
import { useMediaContext, usePretestContext } from './media';
import { useSmallClassVideoControlContext, useVideoControlContext } from './tiles';

// Gives back the real fetch, so that a stubbed answer does not leak into the next test.
afterEach(() => vi.unstubAllGlobals());

/** What the classes of an object define. A bound method is another function, kept on the object itself. */
function methodsOf(object: object): unknown[] {
  // Starts at the prototype and so skips the object's own properties, where bound copies are. The
  // recursion climbs until there is no prototype left.
  const parent = Object.getPrototypeOf(object) as object | null;
  if (!parent) return [];
  // Descriptors are read instead of values, because reading a getter on the prototype would run it
  // without a real store. A getter's descriptor has no value and drops out in the filter.
  const members = Object.values(Object.getOwnPropertyDescriptors(parent)).map(({ value }): unknown => value);
  return [...members.filter((member) => typeof member === 'function'), ...methodsOf(parent)];
}

test('a screen redraws when the class changes, and keeps the functions it was handed', () => {
  const { store } = Member.offline('amy');
  // A set grows only by a function it has not seen, so a size of 1 after several renders means
  // that the same one was handed out each time.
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
  // Wrapped in act, so the redraw is done before the screen is read. The text doubles as the
  // message id, which keeps the two messages apart.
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
  // Of two toggles one opens the panel, whichever state it began in.
  act(() => store.uiStore.toggleChatMinimize());
  expect(screen.getByText('hello,again 0')).toBeTruthy();
});

test('no hook hands out a method that has lost its store', () => {
  const { store } = Member.offline('amy');
  const { uiStore, roomStore, sceneStore, boardStore, mediaStore, pretestStore } = store;
  const owners = [store, uiStore, roomStore, roomStore.smallClassStore, sceneStore, boardStore, mediaStore];
  // The functions as the classes define them. A hook that returns one of these has passed on a
  // method without its store.
  const unbound = new Set([...owners, pretestStore].flatMap(methodsOf));
  // Hooks are found by their name, so a new export is covered without being listed here. The one
  // left out returns nothing, and Object.entries would throw on that.
  const hooks = Object.entries(stores)
    .filter(([name]) => name.startsWith('use') && name !== 'useStorageSWContext')
    .map(([, hook]) => hook as () => object);
  // Object.entries also runs the getters, so functions behind them are compared too.
  const { result } = renderHook(() => hooks.flatMap((hook) => Object.entries(hook())), {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  // Makes sure that the hooks were really collected; with an empty list the next check would pass
  // for nothing.
  expect(result.current.map(([name]) => name)).toContain('joinRoom');
  expect(result.current.filter(([, value]) => unbound.has(value)).map(([name]) => name)).toEqual([]);
});

/** Each asks the service for something at a click. */
const REQUESTS: [name: string, click: () => () => Promise<unknown>][] = [
  ['mute the chat', () => useChatContext().muteChat],
  ['unmute the chat', () => useChatContext().unmuteChat],
  ['raise a hand', () => bound(useHandsUpContext().studentHandsUp, 'tom1')],
  ['lower it', () => useHandsUpContext().studentCancelHandsUp],
  ['accept a hand', () => bound(useHandsUpContext().teacherAcceptHandsUp, 'amy2')],
  ['refuse a hand', () => bound(useHandsUpContext().teacherRejectHandsUp, 'amy2')],
  ['end a podium from the list', () => bound(useUserListContext().revokeCoVideo, 'amy2')],
  ['end a podium from the tile', () => bound(useVideoControlContext().onOffPodiumClick, 'amy2')],
  ['give a star', () => bound(useSmallClassVideoControlContext().onSendStar, 'amy2')],
  ['remove somebody', () => bound(useRoomContext().kickOutOnce, 'amy2', 'math4')],
  ['ban somebody', () => bound(useRoomContext().kickOutBan, 'amy2', 'math4')],
  ['record', () => useRecordingContext().startRecording],
  ['stop recording', () => useRecordingContext().stopRecording],
  ['begin a private call', () => bound(usePrivateChatContext().onStartPrivateChat, 'amy2')],
  ['end a private call', () => bound(usePrivateChatContext().onStopPrivateChat, 'amy2')],
];

/**
 * Lets the hook run during the render and the action only later, with its arguments already fixed
 * and checked against its type.
 */
function bound<A extends unknown[]>(action: (...args: A) => Promise<unknown>, ...args: A) {
  return () => action(...args);
}

test.each(REQUESTS)('whoever asks to %s reads why it failed', async (_name, click) => {
  const { store, told } = Member.offline('tom', { role: Role.teacher });
  const { result } = renderHook(click, {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  // Sent with HTTP status 200, so only the code in the body says that the request was refused.
  const refusal = { code: ReplyCode.tooManyRequests, msg: 'no' };
  // One answer that refuses and one request that gets no answer at all. They are functions because
  // a response body can be read only once.
  const answers = [
    () => Promise.resolve(Response.json(refusal)),
    () => Promise.reject(new TypeError('no line')),
  ];
  for (const answer of answers) {
    vi.stubGlobal('fetch', answer);
    // A rejection is allowed here and swallowed; what counts is the message the user gets.
    await result.current().catch(() => {});
  }
  // One message for each failure, in the order of the answers: a second toast for the same failure
  // would break this.
  expect(told).toEqual(['error.too_many_requests', 'error.no_answer_now']);
});

test('whoever chooses a camera that does not open is told', async () => {
  const { store, media, told } = Member.offline('amy');
  media.hold = () => Promise.reject(new Error('in use'));
  const { result } = renderHook(() => useMediaContext(), {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  // The hook catches the failure itself; if it rejected, the test would end here.
  await result.current.changeDevice('camera', 'other');
  expect(told).toEqual(['toast.media_method_call_failed']);
});

test('the device test opens the camera that was chosen in the last class', async () => {
  // Only the label is saved. The id "a" expected below has to come from the device list.
  globalStorage.save('mediaDevice', { cameraLabel: 'A' });
  const { factory: orvanaSdk } = new FakeRtc();
  const { store } = Member.offline('amy', {
    createMediaService: (config) => new MediaService({ ...config, orvanaSdk }),
  });
  const opening = vi.spyOn(store.pretestStore.mediaService, 'openTestCamera');
  const wrapper = ({ children }: PropsWithChildren) => <CoreContext value={store}>{children}</CoreContext>;
  const close = renderHook(usePretestContext, { wrapper }).result.current.installPretest();
  // With a saved label the camera waits for the device list first, so the call does not come at
  // once.
  await vi.waitFor(() => expect(opening).toHaveBeenCalled());
  expect(opening.mock.lastCall).toMatchObject([{ deviceId: 'a' }]);
  close();
});
