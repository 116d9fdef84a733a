import { expect, it, vi } from 'vitest';
import { Role } from '../../wire/rest';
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

/** The same throws for the same seed. */
function dice(seed: number) {
  let state = seed * 7919;
  return (sides: number): number => {
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
}

const strokesOf = ({ board }: Viewer) => board.room!.applianceManager.scene.componentsCount;

/** Tom teaches, Amy may write and looks around by herself, Ben follows. */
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

it.each([1, 2, 3])(
  'brings the old view back with the old size, whatever came in between (%d)',
  async (seed) => {
    const { tom, amy, ben, together } = await classAt(`views${seed}`);
    const roll = dice(seed);
    tom.board.setTool('blank-page');
    await together();
    const [seen, story, faults] = [new Map<string, string>(), [] as string[], [] as string[]];
    for (let step = 0; step < 120; step++) {
      const viewer = [tom, amy][roll(2)]!;
      const { uuid } = viewer.member;
      const deed = roll(10);
      if (deed < 5) viewer.resize(SIZES[deed]!);
      else if (deed < 8) tom.board.changePage(roll(2));
      else if (deed === 8) viewer.scroll(roll(200) - 100, roll(200) - 100);
      else viewer.write(roll(99) / 100, roll(99) / 100);
      await together();
      story.push(`${uuid} ${deed} ${tom.path}`);
      // Whoever moves or writes has a new view of the page.
      if (deed >= 8) for (const key of seen.keys()) if (key.startsWith(uuid + viewer.path)) seen.delete(key);
      for (const { member, path, size, camera } of [tom, amy]) {
        const key = member.uuid + path + JSON.stringify(size);
        const view = [camera.centerX, camera.centerY, 1000 * camera.scale].map(Math.round).join();
        if ((seen.get(key) ?? view) !== view) faults.push(`${key}: ${seen.get(key)} became ${view}`);
        if (size.width === WINDOW.width && size.height === WINDOW.height && camera.scale < 0.5)
          faults.push(`${key}: ${camera.scale}`);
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
