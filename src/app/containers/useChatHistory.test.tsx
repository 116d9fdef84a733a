import { act, renderHook } from '@testing-library/react';
import { runInAction } from 'mobx';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { CoreContext } from '../../stores/context/core-context';
import { Member } from '../../stores/testing/member';
import { useChatHistory } from './useChatHistory';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a page of the chat that fails is asked for until it comes, and the user hears of it once', async () => {
  vi.useFakeTimers();
  const { store, room, told } = Member.offline('amy');
  const fromUser = { userUuid: 'tom1', userName: 'tom', role: '1' };
  const entry = { message: 'hello', sendTime: 1, sequences: 1, messageId: 'm', fromUser };
  const ask = vi.fn<() => Promise<Response>>(async () => Response.json({ code: 0, data: { list: [entry] } }));
  for (let i = 0; i < 3; i++) ask.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  vi.stubGlobal('fetch', ask);
  runInAction(() => (room.stage = 'inside'));
  const wrapper = ({ children }: { children: ReactNode }) => (
    <CoreContext value={store}>{children}</CoreContext>
  );
  const { result } = renderHook(useChatHistory, { wrapper });
  for (let i = 0; i < 4; i++) await act(() => vi.advanceTimersByTimeAsync(15_000));
  expect(room.chatMessageList).toMatchObject([{ content: 'hello' }]);
  expect(told).toEqual(['toast.failed_to_send_chat']);
  await act(() => result.current());
  expect(ask).toHaveBeenCalledTimes(4);
});
