import { expect, it, vi } from 'vitest';
import { Role } from '../../wire/rest';
import type { CameraStateRecord, Size } from '../../whiteboard/types';
import { dice } from '../testing/dice';
import { PATIENCE, withBoards, Viewer } from '../testing/viewer';

const boards = withBoards();

/** A window, the same with students on the podium, a very small one, and a tablet held both ways. */
const [WINDOW, PODIUM, SMALL, ...TABLET] = [
  { width: 1280, height: 700 },
  { width: 1280, height: 520 },
  { width: 340, height: 600 },
  { width: 1000, height: 620 },
  { width: 700, height: 1000 },
] as const;
const SIZES = [WINDOW, PODIUM, SMALL, ...TABLET];

const near = (value: number) => expect.closeTo(value, 3) as number;

const strokesOf = ({ board }: Viewer) => board.room!.applianceManager.scene.componentsCount;

/** Tom teaches, Amy may write, Ben only follows. */
async function classAt(room: string) {
  const tom = await Viewer.enter('tom', { room, role: Role.teacher }, WINDOW);
  const amy = await Viewer.enter('amy', { room }, SMALL);
  const ben = await Viewer.enter('ben', { room }, SMALL);
  await tom.board.grantUserPermission(amy.member.uuid);
  await vi.waitUntil(() => amy.board.room!.isWritable, PATIENCE);
  const together = () =>
    vi.waitUntil(
      () => [amy, ben].every((viewer) => viewer.path === tom.path && strokesOf(viewer) === strokesOf(tom)),
      PATIENCE,
    );
  return { tom, amy, ben, together };
}

/** How far, in units of the page, one's view reaches beyond that of another. */
function missingOf(shown: Viewer, viewer: Viewer): number {
  const beyond = (middle: 'centerX' | 'centerY', side: 'width' | 'height') => {
    const half = ({ size, camera }: Viewer) => size[side] / camera.scale / 2;
    return half(shown) - half(viewer) + Math.abs(shown.camera[middle] - viewer.camera[middle]);
  };
  return Math.max(beyond('centerX', 'width'), beyond('centerY', 'height'));
}

it.each([1, 2, 3])(
  'brings the old view back with the old size, whatever came in between (%d)',
  async (seed) => {
    const { tom, amy, ben, together } = await classAt(`views${seed}`);
    let isAmyLed = true;
    const roll = dice(seed);
    tom.board.setTool('blank-page');
    await together();
    const [seen, story, faults] = [new Map<string, string>(), [] as string[], [] as string[]];
    for (let step = 0; step < 120; step++) {
      const viewer = [tom, amy][roll(2)]!;
      const { uuid } = viewer.member;
      const deed = roll(10);
      const { path } = tom;
      if (deed < 5) viewer.resize(SIZES[deed]!);
      else if (deed < 8) tom.board.changePage(roll(2));
      else if (deed === 8) viewer.scroll(roll(200) - 100, roll(200) - 100);
      else viewer.write(roll(99) / 100, roll(99) / 100);
      // Each page begins for her as he shows it, and goes on so until she looks around.
      const isNewPage = path !== tom.path;
      if (isNewPage || (viewer === amy && deed === 8)) isAmyLed = isNewPage;
      await together();
      story.push(`${uuid} ${deed} ${tom.path}`);
      // Whoever moves or writes has a new view of the page.
      if (deed >= 8) for (const key of seen.keys()) if (key.startsWith(uuid + viewer.path)) seen.delete(key);
      if (isAmyLed) for (const key of seen.keys()) if (key.startsWith(amy.member.uuid)) seen.delete(key);
      for (const led of isAmyLed ? [amy, ben] : [ben])
        await vi.waitFor(() => expect(missingOf(tom, led)).toBeLessThan(0.01), PATIENCE);
      for (const { member, path, size, camera } of isAmyLed ? [tom] : [tom, amy]) {
        const key = member.uuid + path + JSON.stringify(size);
        const view = [camera.centerX, camera.centerY, 1000 * camera.scale].map(Math.round).join();
        if ((seen.get(key) ?? view) !== view) faults.push(`${key}: ${seen.get(key)} became ${view}`);
        const isWindow = size.width === WINDOW.width && size.height === WINDOW.height;
        if (member === tom.member && isWindow && camera.scale < 0.5) faults.push(`${key}: ${camera.scale}`);
        seen.set(key, view);
      }
      if (faults.length) throw new Error([...story, ...faults].join('\n'));
    }
    await vi.waitFor(() => {
      const [{ camera }, shown] = [tom, tom.size];
      const fit = Math.min(SMALL.width / shown.width, SMALL.height / shown.height);
      expect(ben.camera).toEqual({
        centerX: near(camera.centerX),
        centerY: near(camera.centerY),
        scale: near(camera.scale * fit),
      });
    }, PATIENCE);
  },
);

it("fills every student's board with the slide, and shows what stands beside it once there is something", async () => {
  const { tom, amy, ben, together } = await classAt('slides');
  const slide = { src: 'https://slides.test/1.png', width: 1280, height: 720 };
  tom.board.room!.putScenes('/deck', [{ name: '1', ppt: slide }]);
  tom.board.changeScenePath('/deck/1');
  await together();
  const fills = (size: Size) => Math.min(size.width / slide.width, size.height / slide.height);
  for (const size of SIZES) {
    for (const viewer of [amy, ben]) viewer.resize(size);
    for (const { camera } of [amy, ben])
      expect(camera).toEqual({ centerX: near(0), centerY: near(0), scale: near(fills(size)) });
  }
  // Tom's board is wider than the slide.
  tom.write(0.01, 0.5);
  await together();
  const left = tom.camera.centerX - (0.49 * tom.size.width) / tom.camera.scale;
  expect(left).toBeLessThan(-slide.width / 2);
  await vi.waitFor(() => {
    for (const { camera, size } of [amy, ben])
      expect(camera.centerX - size.width / 2 / camera.scale).toBeLessThan(left);
  }, PATIENCE);
});

it('counts a look around on a small board for the large one, and a size that came during an outage', async () => {
  const tom = await Viewer.enter('tom', { room: 'small', role: Role.teacher }, WINDOW);
  tom.resize(SMALL);
  const { scale } = tom.camera;
  tom.scroll(0, 300);
  tom.board.setZoomScale('in');
  const zoom = tom.camera.scale / scale;
  expect(zoom).toBeGreaterThan(1.1);

  const isReconnecting = (wanted: boolean) =>
    vi.waitUntil(() => (tom.board.line === 'reconnecting') === wanted, PATIENCE);
  await boards.cut('small', 300);
  await isReconnecting(true);
  tom.scroll(0, 100);
  tom.resize(WINDOW);
  await isReconnecting(false);
  expect(tom.camera).toEqual({ centerX: near(0), centerY: near(400), scale: near(zoom) });
});

it('lets an assistant look around on a page, and shows him the next one as the teacher does', async () => {
  const tom = await Viewer.enter('tom', { room: 'assisted', role: Role.teacher }, WINDOW);
  const bob = await Viewer.enter('bob', { room: 'assisted', role: Role.assistant }, WINDOW);
  const sees = (centerX: number, centerY: number) =>
    vi.waitFor(() =>
      expect(bob.camera).toEqual({ centerX: near(centerX), centerY: near(centerY), scale: 1 }),
    );
  tom.scroll(0, 200);
  await sees(0, 200);
  bob.scroll(100, 0);
  tom.scroll(0, 200);
  await sees(100, 200);
  tom.board.setTool('blank-page');
  await sees(0, 0);
  tom.scroll(50, 50);
  await sees(50, 50);
  // What the teacher opens now is where everybody looks.
  await tom.board.putAV('film.mp4', 'video');
  const [film] = tom.board.room!.applianceManager.listPlugins();
  expect([film!.originX + film!.width / 2, film!.originY + film!.height / 2]).toEqual([50, 50]);
  tom.board.changePage(0);
  await sees(0, 400);
});

it('shows a student who looked around while her line was away what the class sees again', async () => {
  const { tom, amy } = await classAt('astray');
  tom.scroll(0, 50);
  const seesAsTom = () => vi.waitFor(() => expect(amy.camera.centerY).toEqual(near(50)), PATIENCE);
  await seesAsTom();
  await boards.cut('astray', 300, amy.member.uuid);
  await vi.waitUntil(() => amy.board.line === 'reconnecting', PATIENCE);
  amy.scroll(0, 100);
  await vi.waitUntil(() => amy.board.line === 'fine', PATIENCE);
  await seesAsTom();
});

it('keeps the view of a teacher who reloads, for her and for the class', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  });
  const room = 'reloaded';
  const tom = await Viewer.enter('tom', { room, role: Role.teacher }, WINDOW);
  const amy = await Viewer.enter('amy', { room }, WINDOW);
  const ben = await Viewer.enter('ben', { room }, WINDOW);
  const bensView = (centerY: number) =>
    vi.waitFor(() => expect(ben.camera).toEqual({ centerX: 0, centerY, scale: 1 }), PATIENCE);
  await tom.board.grantUserPermission(amy.member.uuid);
  await vi.waitUntil(() => amy.board.room!.isWritable, PATIENCE);
  tom.scroll(0, 100);
  tom.board.setTool('blank-page');
  tom.scroll(0, 300);
  // His camera has come to rest there.
  await vi.waitUntil(() => ben.board.room!.state.cameraState.centerY === 300, PATIENCE);
  // A new member is given the view of another one. It must not become everybody's.
  amy.scroll(900, 0);

  const cameras: CameraStateRecord[] = [];
  ben.board.room!.views!.views[0]!.callbacks.on('onCameraUpdated', (camera) => void cameras.push(camera));
  await tom.member.act(() => tom.member.room.leave());
  await vi.waitUntil(() => ben.board.room!.state.broadcastState.broadcasterId === undefined, PATIENCE);
  const back = await Viewer.enter('tom', { room, role: Role.teacher }, WINDOW);
  expect(back.camera).toEqual({ centerX: 0, centerY: 300, scale: 1 });
  // It comes with the first thing that she shows.
  back.scroll(0, 50);
  await bensView(350);
  expect(cameras.filter(({ centerX, centerY }) => centerX || centerY < 300)).toEqual([]);
  await vi.waitUntil(() => ben.board.room!.state.cameraState.centerY === 350, PATIENCE);
  cameras.length = 0;
  back.board.changePage(0);
  await bensView(100);
  // There is no way from one page to the other.
  expect(cameras.map(({ centerY }) => centerY)).toEqual([100]);
});
