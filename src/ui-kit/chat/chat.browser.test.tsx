import { cleanup, render } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Chat, type ChatProps, ClassroomRoot, OrvanaCSSBasement } from '..';

afterEach(cleanup);

const message = (id: number) => ({
  id: String(id),
  uid: 'amy',
  username: 'amy',
  timestamp: id,
  content: `message ${id}`,
});
const messages = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => message(from + index));

const room = (props: ChatProps, height = 360) => (
  <ClassroomRoot style={{ width: 256, height }}>
    <OrvanaCSSBasement />
    <Chat canChatting {...props} />
  </ClassroomRoot>
);

/** Distance from the top of the history. */
const placeOf = (text: string) => {
  const top = page.getByRole('log').element().getBoundingClientRect().top;
  return page.getByText(text, { exact: true }).element().getBoundingClientRect().top - top;
};

it('keeps the message on top in view when older ones are put before it, until something is sent', async () => {
  const pull = vi.fn<() => void>();
  const { rerender } = render(room({ messages: messages(21, 40), onPullFresh: pull }));
  const history = page.getByRole('log').element();
  expect(history.scrollTop + history.clientHeight).toBeCloseTo(history.scrollHeight, -1);

  history.scrollTop = 0;
  await expect.poll(() => pull.mock.calls.length).toBe(1);
  const place = placeOf('message 21');
  rerender(room({ messages: messages(1, 40), onPullFresh: pull }));
  expect(placeOf('message 21')).toBeCloseTo(place, 0);

  await userEvent.click(page.getByRole('button', { name: 'Send' }));
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
  expect(pull).toHaveBeenCalledTimes(1);
});

it.each([
  ['follows new messages at the end, also after a visit to the top', [0, 10_000], true],
  ['stands still for who reads further up', [200], false],
  ['stands still at the top', [0], false],
])('%s', async (_, places, follows) => {
  const { rerender } = render(room({ messages: messages(1, 20) }));
  const history = page.getByRole('log').element();
  for (const place of places) {
    history.scrollTop = place;
    await new Promise((resolve) => history.addEventListener('scroll', resolve, { once: true }));
  }
  const before = history.scrollTop;
  rerender(room({ messages: messages(1, 23) }));
  expect(history.scrollTop).toBeCloseTo(follows ? history.scrollHeight - history.clientHeight : before, -1);
});

it('keeps the newest message above the field, which grows while something is written', async () => {
  const Typing = () => {
    const [chatText, setText] = useState('');
    return room({ messages: messages(1, 20), chatText, onText: setText });
  };
  render(<Typing />);
  const history = page.getByRole('log').element();
  const height = history.clientHeight;
  await userEvent.fill(page.getByRole('textbox'), 'text');
  await expect.poll(() => history.clientHeight).toBe(height - 30);
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
});

it('still follows the end after a larger window has shown the whole history', async () => {
  const pull = vi.fn<() => void>();
  const { rerender } = render(room({ messages: messages(1, 10), onPullFresh: pull }));
  const history = page.getByRole('log').element();
  rerender(room({ messages: messages(1, 10), onPullFresh: pull }, 900));
  await expect.poll(() => history.scrollTop).toBe(0);
  await new Promise(requestAnimationFrame);
  rerender(room({ messages: messages(1, 11), onPullFresh: pull }));
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
  expect(pull).not.toHaveBeenCalled();
});

it('sends with the enter key alone, and never with the one that ends a word of an input method', async () => {
  const send = vi.fn<() => void>();
  const type = vi.fn<(text: string) => void>();
  render(room({ chatText: '你', onSend: send, onText: type }));
  const field = page.getByRole('textbox').element();
  const press = (keys: KeyboardEventInit) =>
    field.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...keys }),
    );

  press({ isComposing: true });
  press({ keyCode: 229 });
  expect(press({ shiftKey: true })).toBe(true);
  expect(press({ altKey: true })).toBe(true);
  press({ ctrlKey: true });
  expect(send).not.toHaveBeenCalled();
  expect(type.mock.calls).toEqual([['你\n']]);
  expect(press({})).toBe(false);
  expect(send).toHaveBeenCalledTimes(1);
});

it.each([
  [0, ''],
  [99, '99'],
  [100, '99+'],
])('shows %i unread messages as "%s"', (unreadCount, badge) => {
  const { container } = render(room({ collapse: true, unreadCount }));
  expect(container.querySelector('.chat-min')?.textContent).toBe(badge);
});

it('lets a host write while the students are muted', async () => {
  const { rerender } = render(room({ canChatting: false }));
  await expect.element(page.getByRole('textbox')).toBeDisabled();
  rerender(room({ canChatting: false, isHost: true }));
  await expect.element(page.getByRole('textbox')).toBeEnabled();
  await expect.element(page.getByText('Student Chat Muted')).toBeVisible();
});
