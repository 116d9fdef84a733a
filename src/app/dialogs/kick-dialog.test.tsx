import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { CoreContext } from '../../stores';
import { Member } from '../../stores/testing/member';
import { Role } from '../../wire/rest';
import { KickDialog } from './KickDialog';

afterEach(cleanup);

test('names who is removed, and says what a ban means before there is one', async () => {
  const { store } = Member.offline('tom', { role: Role.teacher });
  const { record } = store.roomStore;
  record.userList = [{ userUuid: 'amy2', userName: 'Amy', role: 'audience' }] as typeof record.userList;
  const ban = vi.spyOn(eduSDKApi, 'kickOutBan').mockResolvedValue({});
  render(
    <CoreContext value={store}>
      <KickDialog id="kick" userUuid="amy2" roomUuid="math4" />
    </CoreContext>,
  );
  expect(screen.getByText('Remove Amy from the class?')).toBeTruthy();
  const warning = () => screen.queryByText(/won't be able to come back/);
  expect(warning()).toBeNull();
  fireEvent.click(screen.getByLabelText('Banned'));
  expect(warning()).not.toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Confirm' }));
  expect(ban).toHaveBeenCalledExactlyOnceWith({ roomUuid: 'math4', toUserUuid: 'amy2' });
});
