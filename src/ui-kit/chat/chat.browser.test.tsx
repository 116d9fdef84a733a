/*
 * Renders the chat in a real browser and checks how its history scrolls, what the field sends and
 * which marks and counts appear. The tests mount `room`, a classroom of fixed size around the
 * chat, then scroll, click, type or render it again with other props. Positions are read from the
 * laid-out page, so they depend on the styles mounted beside the chat. Scroll and size events
 * arrive later than the step that causes them, so the tests wait for an event or poll before going
 * on.
 */
import { cleanup, render } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Chat, type ChatProps, ClassroomRoot, OrvanaCSSBasement } from '..';

afterEach(cleanup);

/**
 * The number is also the timestamp. `useHistoryScroll` tells messages apart by `uid` and
 * `timestamp`, so two numbers never pass for the same message.
 */
const message = (id: number) => ({
  id: String(id),
  uid: 'amy',
  username: 'amy',
  timestamp: id,
  content: `message ${id}`,
});
/**
 * Both ends are included: `messages(21, 40)` gives 20 messages.
 */
const messages = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => message(from + index));

const room = (props: ChatProps, height = 360) => (
  <ClassroomRoot style={{ width: 256, height }}>
    <OrvanaCSSBasement />
    <Chat canChatting {...props} />
  </ClassroomRoot>
);

/**
 * What is left out falls back to a height of 360 and a chat that isn't muted.
 */
interface Change {
  height?: number;
  canChatting?: boolean;
}

/** Distance from the top of the history. */
const placeOf = (text: string) => {
  const top = page.getByRole('log').element().getBoundingClientRect().top;
  // Without `exact`, `message 2` would also match `message 20`.
  return page.getByText(text, { exact: true }).element().getBoundingClientRect().top - top;
};

it('keeps the message on top in view when older ones are put before it, until something is sent', async () => {
  const pull = vi.fn<() => void>();
  const { rerender } = render(room({ messages: messages(21, 40), onPullFresh: pull }));
  const history = page.getByRole('log').element();
  // With -1 digits, `toBeCloseTo` allows a difference of less than 5 pixels; with 0 digits, less
  // than half a pixel.
  expect(history.scrollTop + history.clientHeight).toBeCloseTo(history.scrollHeight, -1);

  history.scrollTop = 0;
  // The pull shows that the scroll event was handled. Rendered before that, the history would
  // still count as being at its end and would follow it.
  await expect.poll(() => pull.mock.calls.length).toBe(1);
  const place = placeOf('message 21');
  rerender(room({ messages: messages(1, 40), onPullFresh: pull }));
  expect(placeOf('message 21')).toBeCloseTo(place, 0);

  await userEvent.click(page.getByRole('button', { name: 'Send' }));
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
  // The 20 older messages pushed the view away from the top, so none of the later scrolls asks for
  // more.
  expect(pull).toHaveBeenCalledTimes(1);
});

// The places are visited in turn. 10 000 lies beyond the end, and the browser cuts it down to the
// last position.
it.each([
  ['follows new messages at the end, also after a visit to the top', [0, 10_000], true],
  ['stands still for who reads further up', [200], false],
  ['stands still at the top', [0], false],
])('%s', async (_, places, follows) => {
  const { rerender } = render(room({ messages: messages(1, 20) }));
  const history = page.getByRole('log').element();
  for (const place of places) {
    history.scrollTop = place;
    // The hook learns of a new place only from this event. The browser sends it with a later
    // frame, so listening after the assignment is early enough.
    await new Promise((resolve) => history.addEventListener('scroll', resolve, { once: true }));
  }
  const before = history.scrollTop;
  rerender(room({ messages: messages(1, 23) }));
  expect(history.scrollTop).toBeCloseTo(follows ? history.scrollHeight - history.clientHeight : before, -1);
});

it('keeps the newest message above the field, which grows while something is written', async () => {
  // Hands the text from `onText` back as `chatText`, so the chat is rendered again with what was
  // written.
  const Typing = () => {
    const [chatText, setText] = useState('');
    return room({ messages: messages(1, 20), chatText, onText: setText });
  };
  render(<Typing />);
  const history = page.getByRole('log').element();
  const height = history.clientHeight;
  await userEvent.fill(page.getByRole('textbox'), 'text');
  // This has to come first: before the field has grown, the history is still at its old end and
  // the next check would pass too early.
  await expect.poll(() => history.clientHeight).toBe(height - 30);
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
});

/**
 * Late in a frame, as where one part of the page takes its size after another: the browser then tells of its own
 * scroll before it tells of the new size.
 */
const whenMeasured = (element: Element, change: () => void) =>
  new Promise<void>((resolve) => {
    // A new observer reports once without any change, after layout and before painting. It is
    // disconnected first, so the resize made by `change` doesn't call it again.
    new ResizeObserver((_, observer) => {
      observer.disconnect();
      change();
      resolve();
    }).observe(element);
  });

it.each<[string, Change[]]>([
  ['a larger window that shows all of it', [{ height: 900 }]],
  ['several sizes in a row', [{ height: 200 }, { height: 500 }, { height: 300 }, { height: 200 }]],
  ['the notice of muted students, and its end', [{ canChatting: false }, { canChatting: true }]],
])('still follows the end after %s', async (_, changes) => {
  const pull = vi.fn<() => void>();
  // `before` holds the first 12 messages; the thirteenth comes once the sizes have settled.
  const said = messages(1, 13);
  const before = said.slice(0, -1);
  // `room` spreads its props over its own `canChatting`, so an undefined one would mute the chat;
  // hence the `?? true`.
  const show = (list: typeof said, { height, canChatting }: Change = {}) =>
    room({ messages: list, onPullFresh: pull, canChatting: canChatting ?? true }, height);
  const { rerender } = render(show(before));
  const history = page.getByRole('log').element();
  for (const change of changes)
    await whenMeasured(history, () => {
      rerender(show(before, change));
    });
  // Leaves time for the browser's own scrolls and the observers' calls, which could otherwise come
  // after the new message.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  // Keeps the last size, so that only the list differs.
  rerender(show(said, changes.at(-1)));
  await expect.poll(() => history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
  expect(pull).not.toHaveBeenCalled();
});

it('tells who reads further up that something new came below, and leads there', async () => {
  const { rerender } = render(room({ messages: messages(1, 20) }));
  const history = page.getByRole('log').element();
  await userEvent.wheel(history, { delta: { y: -200 } });
  await expect
    .poll(() => history.scrollHeight - history.clientHeight - history.scrollTop)
    .toBeGreaterThan(100);
  const news = page.getByRole('button', { name: 'New messages' });
  expect(news.query()).toBeNull();
  rerender(room({ messages: messages(1, 21) }));
  await userEvent.click(news);
  expect(history.scrollTop + history.clientHeight).toBeGreaterThan(history.scrollHeight - 1);
  expect(news.query()).toBeNull();
});

it('comes back to the message that was being read when the chat was closed', async () => {
  const { rerender } = render(room({ messages: messages(1, 20) }));
  await userEvent.wheel(page.getByRole('log'), { delta: { y: -200 } });
  // The whole room is 360 pixels high, so the last message is now out of view.
  await expect.poll(() => placeOf('message 20')).toBeGreaterThan(360);
  const place = placeOf('message 15');
  rerender(room({ messages: messages(1, 20), collapse: true }));
  await expect.poll(() => page.getByRole('log').query()).toBeNull();
  rerender(room({ messages: messages(1, 21) }));
  // `message 21` came while the list was gone, so it counts as news on return.
  await expect.element(page.getByRole('button', { name: 'New messages' })).toBeVisible();
  expect(placeOf('message 15')).toBeCloseTo(place, 0);
});

it('marks who leads the class, whatever others call themselves', () => {
  const from = (id: number, username: string, role: string) => ({ ...message(id), username, role });
  const { container } = render(
    room({ messages: [from(1, 'Ms Miller', '1'), from(2, 'Ann', '3'), from(3, 'Ann (Assistant)', '2')] }),
  );
  // A sender without a mark gives undefined. Here role 1 is marked as teacher and role 3 as
  // assistant, while role 2 gets nothing, though its name says "Assistant".
  const marks = [...container.querySelectorAll('.chat-sender')].map(
    (sender) => sender.querySelector('.role-mark')?.textContent,
  );
  expect(marks).toEqual(['Teacher', 'Assistant', undefined]);
});

it('gives a message of any length a part of the history', () => {
  render(room({ messages: [{ ...message(1), content: 'a\n'.repeat(20_000) }] }, 700));
  expect(page.getByRole('log').element().scrollHeight).toBeLessThan(600);
});

it('sends with the enter key alone, and never with the one that ends a word of an input method', async () => {
  const send = vi.fn<() => void>();
  const type = vi.fn<(text: string) => void>();
  render(room({ chatText: '你', onSend: send, onText: type }));
  const field = page.getByRole('textbox').element();
  // Returns false when the chat has prevented the browser's own action, and true when the field
  // may still put in the line break itself.
  const press = (keys: KeyboardEventInit) =>
    field.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...keys }),
    );

  press({ isComposing: true });
  // Browsers report key code 229 for a key that an input method is handling, even where
  // `isComposing` isn't set.
  press({ keyCode: 229 });
  expect(press({ shiftKey: true })).toBe(true);
  expect(press({ altKey: true })).toBe(true);
  press({ ctrlKey: true });
  expect(send).not.toHaveBeenCalled();
  // Only the control key makes the chat add the line break itself; with shift or alt that is left
  // to the browser.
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
  // The notice stays for the host too, though the field is enabled.
  await expect.element(page.getByText('Student Chat Muted')).toBeVisible();
});
