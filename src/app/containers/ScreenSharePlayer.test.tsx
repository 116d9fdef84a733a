import { act, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { expect, test } from 'vitest';
import type { RemoteUserRenderer } from '../../session-core/media/renderers';
import type { EduStream, EduUser } from '../../session-core/room/records';
import { CoreContext } from '../../stores';
import { Member } from '../../stores/testing/member';
import { ScreenSharePlayer } from './ScreenSharePlayer';

const DOWN = { uplinkNetworkQuality: 6, renderFrameRate: 0 };

test("the teacher's screen covers the board only while it has a picture, and says when that is not live", () => {
  const { store } = Member.offline('amy');
  const { record } = store.roomStore;
  const teacher = { userUuid: 'tom1', userName: 'tom', role: 'host' };
  record.userList = [teacher as EduUser];
  record.streams = [{ streamUuid: '7', videoSourceType: 2, userInfo: teacher } as EduStream];
  const { container } = render(
    <CoreContext value={store}>
      <ScreenSharePlayer />
    </CoreContext>,
  );
  const shown = (change: () => void) => {
    act(() => runInAction(change));
    return container.querySelector('.shared-screen')?.textContent;
  };
  const { mediaStore } = store;
  const { remoteVideoStats } = mediaStore;
  const renderer = { uid: 7, play() {}, stop() {} } as unknown as RemoteUserRenderer;
  expect([
    shown(() => (mediaStore.remoteUsersRenderer = [renderer])),
    shown(() => remoteVideoStats.set('7', { renderFrameRate: 5 })),
    shown(() => remoteVideoStats.set('7', DOWN)),
    // What doesn't change on a screen needs no new pictures.
    shown(() => remoteVideoStats.set('7', { ...DOWN, uplinkNetworkQuality: 1 })),
    shown(() => remoteVideoStats.delete('7')),
  ]).toEqual([undefined, '', 'Picture stopped', '', undefined]);
});
