import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CoreContext } from '../../stores';
import { Member } from '../../stores/testing/member';
import type { Room } from '../../whiteboard/types';
import { Role } from '../../wire/rest';
import { usePanelClose } from './usePanelClose';

test.each([
  ['a teacher who pointed with the laser goes on with it', Role.teacher, 'laser'],
  ['a student who may not write has no tool', Role.student, ''],
])('%s', (_name, role, tool) => {
  const { store } = Member.offline('tom', { role });
  const { boardStore } = store;
  const room = { state: { memberState: { currentApplianceName: 'laserPointer' } } };
  vi.spyOn(boardStore, 'room', 'get').mockReturnValue(room as Room);
  const { result } = renderHook(() => usePanelClose('list'), {
    wrapper: ({ children }) => <CoreContext value={store}>{children}</CoreContext>,
  });
  act(() => boardStore.setTool('register'));
  act(() => result.current());
  expect(boardStore.currentSelector).toBe(tool);
});
