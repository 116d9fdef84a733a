import { runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';
import { BizLogger } from '../../services/biz-logger';
import { CauseCommand } from '../../wire/room';
import { Member } from '../testing/member';
import { dropLocalStream } from './local-streams';

test('nobody is heard after leaving the podium, even when the camera does not close', async () => {
  vi.spyOn(BizLogger, 'error').mockImplementation(() => {});
  const { room, scene, media } = Member.offline('amy');
  runInAction(() => (scene.joiningRTC = true));
  await scene.openMicrophone();
  media.hold = (operation) =>
    operation === 'closeCamera' ? Promise.reject(new Error('the camera hangs')) : undefined;
  await dropLocalStream(room, { type: 'main', operator: {}, cause: { cmd: CauseCommand.handsUp } });
  expect(media.microphone).toBe(false);
});
