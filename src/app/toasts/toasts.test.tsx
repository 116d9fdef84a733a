/*
 * Renders the toast container, or the sound notice, over the stores of an offline member, then
 * fires events and checks what the user would read. `show` gives a test its own store and view,
 * and its `texts` reads the store's queue, not the page. Events for a mounted component are fired
 * inside `act`, so that React has dealt with them before the expectations run.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { CoreContext } from '../../stores';
import { Member } from '../../stores/testing/member';
import { transI18n } from '../../ui-kit';
import { SoundNotice } from './SoundNotice';
import { toastEventTable } from './toast-event-table';
import { ToastContainer } from './ToastContainer';

afterEach(cleanup);

const show = () => {
  const { store } = Member.offline('amy');
  const view = render(
    <CoreContext value={store}>
      <ToastContainer />
    </CoreContext>,
  );
  const texts = () => store.uiStore.toastQueue.map(({ desc, type }) => `${type}: ${desc}`);
  return { ...view, store, texts };
};

test('says in words what the stores report, and nothing of what is no news for the user', () => {
  const { store, texts } = show();
  const { fireToast } = store.uiStore;
  act(() => {
    // As a replacement string `$&` would insert the matched text, and `{x}` has the look of a
    // placeholder: both must reach the user unchanged.
    const failure = { errCode: '7', message: '$& {x}' };
    fireToast('error.unknown', { reason: failure, ...failure });
    // Milliseconds: 300,400 are five minutes and a little, and the text says 5.
    fireToast('toast.time_interval_between_start', { reason: 300_400 });
    fireToast('toast.class_is_end', { reason: 60_000 });
    // This one must leave no toast: four events are fired, three texts expected.
    fireToast('toast.kick_by_teacher');
  });
  expect(texts()).toEqual([
    'error: Unknown error occured. Code: 7 Details: $& {x}',
    'success: The class will start in 5 mins',
    'error: Class is over. The classroom will be closed in 1 mins',
  ]);
});

test('no failure comes with the tick of success', () => {
  const ticked = [...toastEventTable].filter(([, row]) => row?.type === 'success').map(([name]) => name);
  // A row is suspect by its name or by its translated text, so a failure without the `error.`
  // prefix is found too.
  expect(ticked.filter((name) => name.startsWith('error.') || /fail/i.test(transI18n(name)))).toEqual([]);
});

test('a new container shows what comes, not what is past', () => {
  const { store, texts, unmount } = show();
  act(() => store.uiStore.fireToast('toast.chat_enable'));
  unmount();
  // No container is mounted now, so this event must be lost. The earlier toast stays, because the
  // queue belongs to the store and outlives the view.
  store.uiStore.fireToast('toast.chat_disable');
  render(
    <CoreContext value={store}>
      <ToastContainer />
    </CoreContext>,
  );
  act(() => store.uiStore.fireToast('error.room_is_full', { reason: '' }));
  expect(texts()).toEqual(['success: Enable Mute Chat', 'error: The room is full']);
});

test('asks for a click while the browser holds back the sound, until one counts', () => {
  const { store } = Member.offline('amy');
  // The stub keeps this very object, so setting its field later changes what the page sees.
  const activation = { hasBeenActive: false };
  vi.stubGlobal('navigator', { userActivation: activation });
  const { container } = render(
    <CoreContext value={store}>
      <SoundNotice />
    </CoreContext>,
  );
  act(() => {
    store.mediaStore.mediaService.emit('audio-autoplay-failed');
  });
  expect(container.textContent).toMatch('Click anywhere');
  // The key press arrives, but the browser doesn't count it as activation, so the notice has to
  // stay.
  fireEvent.keyDown(document.body, { key: 'Escape' });
  expect(container.textContent).toMatch('Click anywhere');
  activation.hasBeenActive = true;
  fireEvent.click(document.body);
  expect(container.textContent).toBe('');
  vi.unstubAllGlobals();
});
