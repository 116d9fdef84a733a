import { act, cleanup, render, screen } from '@testing-library/react';
import { Profiler } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { ClassState } from '../../services/enums';
import type { EduStream } from '../../session-core/room/records';
import { CoreContext } from '../../stores';
import { Member } from '../../stores/testing/member';
import { Role } from '../../wire/rest';
import { ChatContainer } from '../containers/ChatContainer';
import { StudentRosterDialog } from './StudentRosterDialog';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/** A hall has a thousand students: drawing them all again at each word that is said takes the page's time. */
test('the list and the chat are drawn again only for what they show', () => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  const { store } = Member.offline('tom', { role: Role.teacher, roomType: 2 });
  const { mediaStore, roomStore } = store;
  const { record } = roomStore;
  const people = (...names: string[]) =>
    names.map((userName) => ({ userUuid: userName, userName, role: 'audience' }));
  const show = (...names: string[]) => {
    record.userList = people(...names) as typeof record.userList;
  };
  show('Amy', 'Ben');
  const userInfo = { userUuid: 'Amy', userName: 'Amy', role: 'audience' };
  record.streams = [{ streamUuid: '7', hasVideo: 1, hasAudio: 1, userInfo }] as EduStream[];
  record.classState = ClassState.start;
  roomStore.clock.schedule = { startTime: 0, duration: 1800, closeDelay: 600 };
  const drawn = vi.fn<(id: string) => void>();
  render(
    <CoreContext value={store}>
      <Profiler id="list" onRender={drawn}>
        <StudentRosterDialog id="students" />
      </Profiler>
      <Profiler id="chat" onRender={drawn}>
        <ChatContainer />
      </Profiler>
    </CoreContext>,
  );
  const drawnFor = (change: () => void) => {
    drawn.mockClear();
    act(change);
    return [...new Set(drawn.mock.calls.map(([id]) => id))];
  };
  expect({
    volume: drawnFor(() => mediaStore.updateSpeaker(7, 40)),
    second: drawnFor(() => (roomStore.clock.time += 1000)),
    line: drawnFor(() => roomStore.addChatMessage({ id: 'Amy', ts: 0, text: 'hello', messageId: '1' })),
    student: drawnFor(() => show('Amy', 'Ben', 'Cleo')),
  }).toEqual({ volume: [], second: [], line: ['chat'], student: ['list'] });
  expect(screen.getByText('Cleo')).toBeTruthy();
});
