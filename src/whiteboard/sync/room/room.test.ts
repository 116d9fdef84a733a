import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import type { Running } from '../../../../local-services/main';
import { startServices } from '../../../../local-services/testing/services';
import {
  AnimationMode,
  ApplianceNames,
  autorun,
  createPlugins,
  EventPhase,
  EventScope,
  InvisiblePlugin,
  LoggerReportMode,
  RoomErrorLevel,
  RoomPhase,
  ScenePathType,
  TavlaWebSdk,
  ViewMode,
  type RoomImplement,
} from '../../index';
import { ImageShape } from '../model/index';
import { select } from '../model/testing/class';
import type { RoomCallbackTable } from './room-callbacks';
import type { JoinRoomOptions } from './room-options';
import type { TavlaWebSdkOptions } from './tavla-web-sdk';

const QUIET = {
  reportDebugLogMode: LoggerReportMode.BanReport,
  reportQualityMode: LoggerReportMode.BanReport,
  printLevelMask: 'error',
} as const;

let services: Running;
beforeAll(async () => {
  services = await startServices();
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());

const joined: RoomImplement[] = [];
afterEach(async () => {
  for (const room of joined.splice(0)) if (room.phase !== RoomPhase.Disconnected) await room.disconnect();
});

class Poll extends InvisiblePlugin {
  static readonly kind = 'poll';
}
class Quiz extends InvisiblePlugin {
  static readonly kind = 'quiz';
}

let boards = 0;

/** A board of its own, and a way in for each member. */
function openBoard(sdkOptions: Partial<TavlaWebSdkOptions> = {}) {
  const uuid = String(++boards).padStart(32, '0');
  return async (name: string, options: Partial<JoinRoomOptions> = {}, callbacks: RoomCallbackTable = {}) => {
    const sdk = new TavlaWebSdk({
      appIdentifier: 'local/classroom',
      loggerOptions: QUIET,
      invisiblePlugins: [Poll, Quiz],
      plugins: createPlugins(),
      ...sdkOptions,
    });
    const roomToken = services.host.tokens.sign('board', { room: uuid, user: name });
    const room = await sdk.joinRoom(
      { uuid, roomToken, userPayload: { userId: name }, ...options },
      callbacks,
    );
    joined.push(room);
    return room;
  };
}

const rectangle = { originX: 1, originY: 2, width: 3, height: 4 };

const image = { uuid: 'u', centerX: 0, centerY: 0, width: 10, height: 10, locked: false };

it.each([
  [true, []],
  [false, ['zoomScale', 'cameraState', 'sceneState']],
])('with onlyCallbackRemoteStateModify %s, tells of own changes of %j', async (isQuiet, told) => {
  const heard = new Set<string>();
  const onRoomStateChanged = (changed: object) => Object.keys(changed).forEach((key) => heard.add(key));
  const enter = openBoard({ onlyCallbackRemoteStateModify: isQuiet });
  const ann = await enter('ann', {}, { onRoomStateChanged });
  const bob = await enter('bob');
  await vi.waitFor(() => expect(ann.state.roomMembers).toHaveLength(2));
  heard.clear();
  const { screen } = ann.views!.views[0]!;
  screen.refreshSize(12, 16);
  ann.moveCameraToContain({ ...rectangle, animationMode: AnimationMode.Immediately });
  expect(ann.state.zoomScale).toBe(4);
  screen.setCameraTransfrom({ centerX: 9 }, true);
  ann.insertImage(image);
  expect([...heard]).toEqual(told);
  heard.clear();
  bob.insertImage(image);
  await vi.waitFor(() => expect([...heard]).toContain('sceneState'));
});

it.each([0.2, 1, 10])('puts a copy into the middle of what is seen at %d', async (scale) => {
  const room = await openBoard()('ann');
  room.views!.views[0]!.screen.refreshSize(800, 600);
  room.moveCamera({ centerX: 500, centerY: 0, scale, animationMode: AnimationMode.Immediately });
  const { applianceManager: model } = room;
  await vi.waitFor(() => expect(model.getViewState().pixelWidth).toBeCloseTo(2.42 * scale));
  room.insertImage(image);
  select(model, model.scene.components[0] as ImageShape);
  for (let copies = 0; copies < 9; copies++) room.duplicate();
  const middles = model.scene.components.flatMap((c) => (c instanceof ImageShape ? [c.originX + 5] : []));
  expect(middles).toHaveLength(10);
  for (const x of middles.slice(1)) expect(Math.abs(x - 500) * scale).toBeLessThanOrEqual(12.001);
});

describe('a room that only reads', () => {
  it.each<[name: string, write: (room: RoomImplement) => unknown, otherwise: unknown]>([
    ['setMemberState', (room) => room.setMemberState({ strokeWidth: 9 }).strokeWidth, 4],
    ['setGlobalState', (room) => room.setGlobalState({ x: 1 }), { currentSceneIndex: 0 }],
    ['putScenes', (room) => room.putScenes('/', [{}]), undefined],
    ['insertPlugin', (room) => room.insertPlugin('video2', rectangle), ''],
    ['removePlugin', (room) => room.removePlugin('1'), false],
    ['undo', (room) => room.undo(), 0],
  ])('refuses %s, or does nothing when asked to', async (_name, write, otherwise) => {
    const enter = openBoard();
    const strict = await enter('ann', { isWritable: false });
    expect(() => write(strict)).toThrow('you can only call it when room is writable');
    const lenient = await enter('bob', {
      isWritable: false,
      rejectWhenReadonlyErrorLevel: RoomErrorLevel.Warn,
    });
    expect(write(lenient)).toEqual(otherwise);
  });

  it('looks around or follows, but has nothing to show', async () => {
    const enter = openBoard();
    const [teacher, reader] = [await enter('tom'), await enter('ann', { isWritable: false })];
    teacher.setViewMode(ViewMode.Broadcaster);
    await vi.waitFor(() => expect(reader.state.broadcastState.mode).toBe(ViewMode.Follower));
    reader.setViewMode(ViewMode.Freedom);
    expect(reader.state.broadcastState).toMatchObject({ mode: ViewMode.Freedom, broadcasterId: 1 });
    reader.setViewMode(ViewMode.Follower);
    expect(reader.state.broadcastState.broadcasterInformation?.payload).toEqual({ userId: 'tom' });
    expect(() => reader.setViewMode(ViewMode.Broadcaster)).toThrow(
      'cannot be broadcaster when room.isWritable is false',
    );
  });
});

it('finds its way through pages and directories', async () => {
  const room = await openBoard()('ann');
  room.putScenes('/lesson', [{ name: 'a' }, {}, {}]);
  const types = ['/', '/lesson/', '/lesson/a', '/nowhere'].map((path) => room.scenePathType(path));
  expect(types).toEqual([ScenePathType.Dir, ScenePathType.Dir, ScenePathType.Page, ScenePathType.None]);
  const names = room.entireScenes()['/lesson']!.map(({ name }) => name);
  expect(names).toEqual(['a', expect.stringMatching(/^\w{32}$/), expect.stringMatching(/^\w{32}$/)]);
  expect(new Set(names).size).toBe(3);
  room.setScenePath('/lesson');
  expect(room.state.sceneState).toMatchObject({ scenePath: '/lesson/a', contextPath: '/lesson', index: 0 });
  room.pptPreviousStep();
  for (let i = 0; i < 4; i++) room.pptNextStep();
  expect(room.state.sceneState.index).toBe(2);
});

it('tells each change once and by itself, a stroke among them', async () => {
  const enter = openBoard();
  const onRoomStateChanged = vi.fn<NonNullable<RoomCallbackTable['onRoomStateChanged']>>();
  const ann = await enter('ann');
  const bob = await enter('bob', { isWritable: false }, { onRoomStateChanged });
  onRoomStateChanged.mockClear();
  ann.applianceManager.createBezierCurve({ x: 0, y: 0 });
  ann.applianceManager.completePencilPainting(0, 0);
  await vi.waitFor(() => expect(bob.state.sceneState.scenes[0]!.componentsCount).toBe(1));
  const counted = { sceneState: { scenes: [{ name: 'init', componentsCount: 1 }] } };
  expect(onRoomStateChanged.mock.calls).toMatchObject([[counted]]);
  expect(Object.keys(onRoomStateChanged.mock.calls[0]![0])).toEqual(['sceneState']);
  onRoomStateChanged.mockClear();
  ann.setGlobalState({ answer: 42 });
  await vi.waitFor(() => expect(onRoomStateChanged).toHaveBeenCalled());
  expect(onRoomStateChanged.mock.calls).toEqual([[{ globalState: { currentSceneIndex: 0, answer: 42 } }]]);
  bob.state.globalState.answer = 0;
  expect(bob.state.globalState.answer).toBe(42);
});

it('keeps the tool and the colour of a member that gives the board back and gets it again', async () => {
  const enter = openBoard();
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  ann.setMemberState({ currentApplianceName: ApplianceNames.text, strokeColor: [1, 2, 3] });
  await ann.setWritable(false);
  expect(ann.state.memberState).toMatchObject({ currentApplianceName: 'pencil', strokeColor: [0, 0, 0] });
  await ann.setWritable(true);
  const kept = { currentApplianceName: 'text', strokeColor: [1, 2, 3] };
  expect(ann.state.memberState).toMatchObject(kept);
  await vi.waitFor(() => expect(bob.memberState(3)).toMatchObject(kept));
});

it("ends a member's typing when it chooses a tool, but not what another one types", async () => {
  const enter = openBoard();
  const first = { currentApplianceName: ApplianceNames.selector };
  const ann = await enter('ann');
  ann.setMemberState(first);
  ann.setMemberState({ currentApplianceName: ApplianceNames.text });
  ann.applianceManager.onMouseDown({ x: 0, y: 0 });
  ann.applianceManager.onMouseUp({ x: 0, y: 0 });
  const letter = { scale: 1, width: 9, height: 9, textLines: [], originalText: 'a' };
  ann.applianceManager.updateTextarea(letter);
  const bob = await enter('bob');
  bob.setMemberState(first);
  await vi.waitFor(() => expect(ann.memberState(2)).toMatchObject(first));
  expect(ann.applianceManager.hasEditingTextarea()).toBe(true);
  ann.setMemberState({ currentApplianceName: ApplianceNames.pencil });
  expect(ann.applianceManager.hasEditingTextarea()).toBe(false);
});

it('sends custom events in their order, one by one or together', async () => {
  const enter = openBoard();
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  const single: unknown[] = [];
  const together: unknown[][] = [];
  bob.addVennorEventListener('wave', ({ payload }) => void single.push(payload));
  const first = new Promise((resolve) => bob.addVennorEventListener('wave', resolve));
  bob.addVennorEventListener('wave', (events) => void together.push(events.map((e) => e.payload)), 500);
  for (const hand of ['left', 'right', 'both']) ann.dispatchVennorEvent('wave', hand);
  await vi.waitFor(() => expect(single).toEqual(['left', 'right', 'both']));
  await vi.waitFor(() => expect(together).toEqual([['left', 'right', 'both']]));
  expect(await first).toMatchObject({ authorId: 1, scope: EventScope.Custom, phase: EventPhase.Dispatched });
});

it('keeps what two members change of a plugin at once, in either form of the change', async () => {
  const enter = openBoard();
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  const id = ann.insertPlugin('video2', { ...rectangle, attributes: { src: 'a', paused: true, loop: true } });
  await vi.waitFor(() => expect(bob.getPluginAttributes(id)).toBeDefined());
  ann.updatePlugin(id, { src: 'b' });
  bob.updatePlugin(id, { width: 30, attributes: { paused: false } });
  for (const room of [ann, bob]) {
    await vi.waitFor(() =>
      expect(room.getPluginAttributes(id)).toEqual({ src: 'b', paused: false, loop: true }),
    );
    expect(room.getPluginRectangle(id)).toEqual({ ...rectangle, width: 30 });
  }
});

it("begins a plugin with its kind's attributes, where it is given no others", async () => {
  const clock = { kind: 'clock', render: () => null, defaultAttributes: { seconds: 60, isRunning: false } };
  const room = await openBoard({ plugins: createPlugins({ clock }) })('ann');
  const id = room.insertPlugin('clock', { ...rectangle, attributes: { seconds: 5 } });
  expect(room.getPluginAttributes(id)).toEqual({ seconds: 5, isRunning: false });
});

it('shares the record of an invisible plugin, and tells everybody but who changed it', async () => {
  const enter = openBoard();
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  const told: string[] = [];
  const own = await ann.createInvisiblePlugin(Poll, { votes: 0 });
  await vi.waitFor(() => expect(bob.getInvisiblePlugin('poll')).not.toBeNull());
  const other = await bob.createInvisiblePlugin(Poll, { votes: 99 });
  for (const [name, plugin] of Object.entries({ ann: own, bob: other })) {
    plugin.callbacks.on('onAttributesUpdate', ({ votes }) => void told.push(`${name} ${String(votes)}`));
    plugin.callbacks.on('onDestroy', () => void told.push(`${name} end`));
  }
  own.setAttributes({ votes: 1 });
  await vi.waitFor(() => expect(told).toEqual(['bob 1']));
  other.setAttributes({ votes: 2 });
  await vi.waitFor(() => expect(told).toEqual(['bob 1', 'ann 2']));
  own.destroy();
  await vi.waitFor(() => expect(told).toEqual(['bob 1', 'ann 2', 'bob end']));
  expect([ann, bob].map((room) => room.getInvisiblePlugin('poll'))).toEqual([null, null]);
});

it("tells an invisible plugin nothing of another one's record", async () => {
  const enter = openBoard();
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  const told: unknown[] = [];
  const poll = await ann.createInvisiblePlugin(Poll, { votes: 0 });
  poll.callbacks.on('onAttributesUpdate', ({ votes }) => void told.push(votes));
  const quiz = await bob.createInvisiblePlugin(Quiz, { question: 1 });
  quiz.setAttributes({ question: 2 });
  (await bob.createInvisiblePlugin(Poll, {})).setAttributes({ votes: 1 });
  await vi.waitFor(() => expect(told.at(-1)).toBe(1));
  expect(told).toEqual([1]);
});

it('hands out live records to who observes them', async () => {
  const enter = openBoard({ useObservableState: true });
  const [ann, bob] = [await enter('ann'), await enter('bob')];
  const { state } = ann;
  const { attributes } = await ann.createInvisiblePlugin(Poll, { votes: 0 });
  const seen: unknown[] = [];
  const stop = autorun(() => void seen.push([state.globalState.answer, attributes.votes]));
  bob.setGlobalState({ answer: 42 });
  (await bob.createInvisiblePlugin(Poll, {})).setAttributes({ votes: 1 });
  await vi.waitFor(() => expect(seen.at(-1)).toEqual([42, 1]));
  stop();
  expect(() => (state.globalState.answer = 0)).toThrow(TypeError);
  expect(state.roomMembers.map(({ memberId }) => memberId)).toEqual([1, 2]);
  expect({ ...state.globalState }).toEqual({ currentSceneIndex: 0, answer: 42 });
});

it('keeps the steps of a member whose undo is off', async () => {
  const room = await openBoard()('ann');
  room.disableSerialization = false;
  room.insertImage(image);
  room.cleanCurrentScene();
  // A new member begins without undo.
  await room.setWritable(false);
  await room.setWritable(true);
  expect([room.undo(), room.state.sceneState.scenes[0]!.componentsCount]).toEqual([1, 0]);
  room.disableSerialization = false;
  expect([room.undo(), room.state.sceneState.scenes[0]!.componentsCount]).toEqual([0, 1]);
});

it('undoes on the page that follows a removed one, also when own changes are not told', async () => {
  const room = await openBoard({ onlyCallbackRemoteStateModify: true })('ann');
  room.disableSerialization = false;
  room.putScenes('/', [{ name: 'next' }]);
  room.removeScenes('/init');
  room.insertImage(image);
  room.cleanCurrentScene();
  expect([room.undo(), room.state.sceneState.scenes[0]!.componentsCount]).toEqual([0, 1]);
});

it.each([
  ['at once', () => {}],
  ['when the step is taken already', (room: RoomImplement) => room.setMemberState({ strokeWidth: 2 })],
])('redoes an inserted image with its picture, which came %s', async (_when, meanwhile) => {
  const room = await openBoard()('ann');
  const pictures = () =>
    room.applianceManager.scene.components.flatMap((c) => (c instanceof ImageShape ? [c.imageSrc] : []));
  room.disableSerialization = false;
  room.insertImage(image);
  meanwhile(room);
  room.completeImageUpload('u', 'cat.png');
  room.setMemberState({ strokeWidth: 3 });
  room.undo();
  expect(pictures()).toEqual([]);
  room.redo();
  expect(pictures()).toEqual(['cat.png']);
});

it('reports how well rooms are connected, and where somebody got in vain', async () => {
  const loggerOptions = { ...QUIET, reportQualityMode: LoggerReportMode.AlwaysReport };
  const enter = openBoard({ loggerOptions });
  const reported = async () => {
    const received = await fetch(
      `http://localhost:${services.host.settings.port}/test/received?kind=telemetry`,
    );
    const { data } = (await received.json()) as { data: { record: { id: number } }[] };
    return data.map(({ record }) => record.id);
  };
  const room = await enter('ann');
  room.setGlobalState({ answer: 42 });
  await vi.waitFor(() => expect(room.applianceManager.getGlobalState().answer).toBe(42));
  await room.disconnect();
  vi.spyOn(console, 'error').mockReturnValue();
  await expect(enter('bob', { roomToken: 'of somewhere else' })).rejects.toThrow('token');
  await vi.waitFor(async () => expect(await reported()).toEqual([9120, 9123, 9121]));
});

it.each(['abc', 'a/b/c', 'a b/c', ''])('refuses the application identifier %j', (appIdentifier) => {
  expect(() => new TavlaWebSdk({ appIdentifier })).toThrow(
    `find invalid appIdentifier: ${JSON.stringify(appIdentifier)}`,
  );
});
