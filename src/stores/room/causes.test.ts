import { expect, test, vi } from 'vitest';
import type { SubscribeOptions } from '../../session-core/media/stream-coordinator';
import { Member } from '../testing/member';
import type { AppPlugin } from '../ui/app-plugin';
import { listenToClass } from './class-events';
import { Visit } from './visit';

const group = {
  users: [{ userUuid: 'amy2' }],
  streams: [
    { streamUuid: '1', audio: true, video: false },
    { streamUuid: '2', audio: true, video: false },
  ],
};

function listener(name: string) {
  const { media, room, told } = Member.offline(name);
  const updateSubscribeOptions = vi.fn<(options: SubscribeOptions) => void>();
  Object.assign(media.sdkWrapper, { streamCoordinator: { updateSubscribeOptions } });
  return { room, told, updateSubscribeOptions };
}

test.each([
  ['a member hears only the others of the group', 'amy', { includeAudioStreams: ['1', '2'] }],
  ['everybody else hears all but them', 'ben', { excludeAudioStreams: ['1', '2'] }],
])('private speech: %s', (_name, name, options) => {
  const { room, told, updateSubscribeOptions } = listener(name);
  const newRoomProperties = { streamGroups: { old: 'deleted', now: group } };
  room.handleCause({ cmd: 600, data: {} }, { oldRoomProperties: {}, newRoomProperties });
  expect(updateSubscribeOptions).toHaveBeenCalledExactlyOnceWith(options);
  expect(told).toEqual(['private_media_chat.chat_started']);
});

test.each([
  ['ended while the line was down', { now: group }, { now: 'deleted' }, [[{}]]],
  ['began before somebody came', undefined, { now: group }, [[{ excludeAudioStreams: ['1', '2'] }]]],
  ['goes on', { now: group }, { now: structuredClone(group) }, []],
])('private speech that %s', (_name, before, after, calls) => {
  const { room, updateSubscribeOptions } = listener('ben');
  const change = {
    oldRoomProperties: { streamGroups: before },
    newRoomProperties: { streamGroups: after },
  };
  room.handleCause({}, change);
  expect(updateSubscribeOptions.mock.calls).toEqual(calls);
});

test('an app hears of each change, also when the same values are set again', () => {
  const { room, store } = Member.offline('amy');
  const extAppRoomPropertiesDidUpdate = vi.fn<AppPlugin['extAppRoomPropertiesDidUpdate']>();
  store.uiStore.addAppPlugin({
    appIdentifier: 'io.timer',
    extAppRoomPropertiesDidUpdate,
  } as unknown as AppPlugin);
  const timer = { left: 10 };
  const change = (oldApps: object, newApps: object) =>
    room.handleCause(
      { cmd: 7, data: { extAppCause: 'set' } },
      { oldRoomProperties: { extApps: oldApps }, newRoomProperties: { extApps: newApps } },
    );
  change({ io_002etimer: timer }, { io_002etimer: timer, other: {} });
  expect(extAppRoomPropertiesDidUpdate).not.toHaveBeenCalled();
  change({ io_002etimer: timer }, { io_002etimer: { ...timer } });
  expect(extAppRoomPropertiesDidUpdate).toHaveBeenCalledExactlyOnceWith(timer, 'set');
});

test('an app that fails keeps neither the class from beginning nor the next app from its news', async () => {
  const { room, scene, store } = Member.offline('amy');
  const extAppRoomPropertiesDidUpdate = vi.fn<() => void>(() => {
    throw new Error('broken');
  });
  store.uiStore.addAppPlugin({
    appIdentifier: 'timer',
    extAppRoomPropertiesDidUpdate,
  } as unknown as AppPlugin);
  const next = vi.fn<() => void>();
  store.uiStore.addAppPlugin({
    appIdentifier: 'dice',
    extAppRoomPropertiesDidUpdate: next,
  } as unknown as AppPlugin);
  vi.spyOn(console, 'error').mockReturnValue();
  const classroom = store.eduManager.createClassroom({ roomUuid: 'math4', roomName: 'math' });
  listenToClass(room, new Visit(), classroom);
  const roomProperties = { extApps: { timer: {}, dice: {} } };
  classroom.emit('classroom-property-updated', {
    classroom: { roomInfo: {}, roomStatus: { courseState: 1 }, roomProperties },
    operator: { cmd: 7 },
    cause: {},
  });
  await vi.waitFor(() => expect(scene.classState).toBe(1));
  expect(extAppRoomPropertiesDidUpdate).toHaveBeenCalledOnce();
  expect(next).toHaveBeenCalledOnce();
});
