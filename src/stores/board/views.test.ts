/*
 * Checks which part of a page each member sees: after page turns, changes of size, outages, and
 * when the right to write comes or goes. Most tests seat people with `classAt` or `Viewer.enter`,
 * move the teacher's view, and compare cameras with values worked out from the window sizes. A
 * camera is a centre in board units and a scale. What others see arrives through the room, so it
 * is polled for, while a viewer's own moves are mostly checked at once.
 */
import { expect, it, vi } from 'vitest';
import { Role } from '../../wire/rest';
import { ViewMode, type CameraStateRecord, type Size } from '../../whiteboard/types';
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

/**
 * With 3 digits, a difference below 0.0005 passes.
 */
const near = (value: number) => expect.closeTo(value, 3) as number;

const strokesOf = ({ board }: Viewer) => board.room!.applianceManager.scene.componentsCount;

/** Tom teaches, Amy may write, Ben only follows. */
async function classAt(room: string) {
  const tom = await Viewer.enter('tom', { room, role: Role.teacher }, WINDOW);
  const amy = await Viewer.enter('amy', { room }, SMALL);
  const ben = await Viewer.enter('ben', { room }, SMALL);
  await tom.board.grantUserPermission(amy.member.uuid);
  // The grant reaches her board some time after the teacher's call has resolved, and what follows
  // relies on her having a view of her own.
  await vi.waitUntil(() => amy.board.room!.isWritable, PATIENCE);
  // Waits until both students are on the teacher's page with as many strokes as he has. It says
  // nothing about cameras, which may still be on their way.
  const together = () =>
    vi.waitUntil(
      () => [amy, ben].every((viewer) => viewer.path === tom.path && strokesOf(viewer) === strokesOf(tom)),
      PATIENCE,
    );
  return { tom, amy, ben, together };
}

const SLIDE = { src: 'https://slides.test/1.png', width: 1280, height: 720 };

const cameraAt = (centerX: number, centerY: number, scale = 1): CameraStateRecord => ({
  centerX: near(centerX),
  centerY: near(centerY),
  scale: near(scale),
});
/**
 * For a camera that is moved by somebody else; it may take a while to get there.
 */
const expectView = (viewer: Viewer, camera: CameraStateRecord) =>
  vi.waitFor(() => expect(viewer.camera).toEqual(camera), PATIENCE);

it('fits a slide at each turn to it, and shows a page of the board as it was left', async () => {
  const { tom, amy, ben, together } = await classAt('turns');
  tom.board.room!.putScenes('/deck', [{ name: '1', ppt: SLIDE }, { name: '2' }]);
  const fitted = ({ size }: Viewer) =>
    cameraAt(0, 0, Math.min(size.width / SLIDE.width, size.height / SLIDE.height));
  // The first visit finds the board's page untouched, the second as it was left: the teacher at
  // 300 down, Amy at 100 to the right, and Ben, who follows, where the teacher is.
  for (let visit = 0; visit < 2; visit++) {
    tom.board.changeScenePath('/deck/1');
    await together();
    const all = [tom, amy, ben];
    await vi.waitFor(() => expect(all.map(({ camera }) => camera)).toEqual(all.map(fitted)), PATIENCE);
    // These moves on the slide must leave no trace: the next visit expects it fitted again.
    for (const viewer of [tom, amy]) {
      viewer.scroll(0, 3000);
      viewer.board.setZoomScale('out');
    }
    tom.board.changeScenePath('/init');
    await together();
    // On a phone too she begins with as much of it as her teacher.
    const fit = Math.min(SMALL.width / WINDOW.width, SMALL.height / WINDOW.height);
    // `fit` is 340 / 1280, about 0.266, since the width is the tighter side.
    await expectView(tom, cameraAt(0, 300 * visit));
    await expectView(amy, cameraAt(100 * visit, 0, fit));
    await expectView(ben, cameraAt(0, 300 * visit, fit));
    if (visit) break;
    tom.scroll(0, 300);
    amy.scroll(100, 0);
  }
});

it.each([0.03, 30])(
  'brings no page back at %d times its size, as a pinch may have left it',
  async (scale) => {
    const tom = await Viewer.enter('tom', { room: `pinched${scale}`, role: Role.teacher }, WINDOW);
    tom.board.setTool('blank-page');
    // Sets the scale directly on the view. The page is then left, the window shrinks meanwhile,
    // and the turn back has to bring the scale within about 0.1 to 10.
    tom.board.room!.views!.views[0]!.screen.setCameraTransfrom({ scale }, true);
    tom.board.changePage(0);
    tom.resize(SMALL);
    tom.board.changePage(1);
    expect(tom.camera.scale).toBeGreaterThan(0.0999);
    expect(tom.camera.scale).toBeLessThan(10.001);
  },
);

it('keeps in sight what was in sight, on a board of any size', async () => {
  const tom = await Viewer.enter('tom', { room: 'sizes', role: Role.teacher }, WINDOW);
  // An empty page that nobody has moved keeps scale 1, even in the window of 340 by 600.
  for (const size of [...SIZES, WINDOW]) {
    tom.resize(size);
    // There is nothing on it.
    expect(tom.camera).toEqual(cameraAt(0, 0));
  }
  // From here on there is a view to preserve, so the scale follows the window.
  tom.scroll(40, 70);
  const seenHere = tom.camera;
  for (const size of [...SIZES, WINDOW]) {
    tom.resize(size);
    const { centerX, centerY, scale } = tom.camera;
    expect([centerX, centerY]).toEqual([near(40), near(70)]);
    // Measured against the first window, not the previous one: the podium gives 520 / 700, about
    // 0.743, and the upright tablet 700 / 1280, about 0.547.
    expect(scale).toBeCloseTo(Math.min(size.width / WINDOW.width, size.height / WINDOW.height));
    // Turning the tablet while one reads makes the page no smaller.
    tom.scroll(0, 9);
    // Back to the same centre, so that the next size starts from 40 and 70 again.
    tom.scroll(0, -9);
  }
  // Six changes of size that end where they began must add up to nothing.
  expect(tom.camera).toEqual(cameraAt(seenHere.centerX, seenHere.centerY));
  tom.resize(PODIUM);
  tom.write(0.99, 0.5);
  const { centerX, scale } = tom.camera;
  // 0.99 of the width lies 0.49 of it right of the centre. At a scale of 0.743 that is about 844
  // units, whereas the large window at scale 1 reaches only 640, so merely restoring the old view
  // would lose the stroke.
  const written = centerX + (0.49 * PODIUM.width) / scale;
  tom.resize(WINDOW);
  expect(tom.camera.centerX + WINDOW.width / 2 / tom.camera.scale).toBeGreaterThan(written);

  tom.board.room!.putScenes('/deck', [{ name: '1', ppt: SLIDE }]);
  tom.board.changeScenePath('/deck/1');
  tom.board.setTool('square');
  tom.press({ x: 0.1, y: 0.1 }, { x: 0.9, y: 0.9 });
  for (let step = 0; step < 3; step++) tom.board.setZoomScale('in');
  tom.resize(PODIUM);
  const { camera } = tom;
  // A view zoomed by hand on a slide must also survive a round through all sizes.
  for (const size of [...SIZES, PODIUM]) tom.resize(size);
  expect(tom.camera).toEqual(cameraAt(camera.centerX, camera.centerY, camera.scale));
});

it('gives who may write a view of his own, which begins with what he saw, also when he comes back', async () => {
  const { tom, amy, ben, together } = await classAt('granted');
  const modeOf = ({ board }: Viewer) => board.room!.state.broadcastState.mode;
  const fit = Math.min(SMALL.width / WINDOW.width, SMALL.height / WINDOW.height);
  tom.scroll(0, 200);
  await expectView(ben, cameraAt(0, 200, fit));
  // Also of a page that was turned before he might write.
  tom.board.setTool('blank-page');
  await together();
  await tom.board.grantUserPermission(ben.member.uuid);
  await vi.waitUntil(() => ben.board.room!.isWritable, PATIENCE);
  tom.board.changePage(0);
  await together();
  // The teacher is now at 400. Ben, who may write, has to stay at 200, where he last followed on
  // this page.
  tom.scroll(0, 200);
  await boards.cut('granted', 300, ben.member.uuid);
  await vi.waitUntil(() => ben.board.line === 'reconnecting', PATIENCE);
  await vi.waitUntil(() => ben.board.line === 'fine', PATIENCE);
  expect([modeOf(ben), ben.camera]).toEqual([ViewMode.Freedom, cameraAt(0, 200, fit)]);
  // The view from the small window grows to scale 1 around the same centre.
  ben.resize(WINDOW);
  expect(ben.camera).toEqual(cameraAt(0, 200));

  await amy.member.act(() => amy.member.room.leave());
  const back = await Viewer.enter('amy', { room: 'granted' }, SMALL);
  await vi.waitUntil(() => back.board.room!.isWritable, PATIENCE);
  // 200 + 200: she starts from where the teacher is now.
  expect([modeOf(back), back.camera]).toEqual([ViewMode.Freedom, cameraAt(0, 400, fit)]);

  // Without the right he is led again, so he leaves his own 200 for the teacher's 400.
  await tom.board.revokeUserPermission(ben.member.uuid);
  await expectView(ben, cameraAt(0, 400));
  expect(modeOf(ben)).toBe(ViewMode.Follower);

  await tom.member.act(() => tom.member.room.leave());
  // A student's move while no teacher is there must not become the view that the next teacher
  // starts with.
  back.scroll(900, 0);
  const next = await Viewer.enter('tom', { room: 'granted', role: Role.teacher }, WINDOW);
  expect(next.camera).toEqual(cameraAt(0, 0));
});

it("fills every student's board with the slide, and shows what stands beside it once there is something", async () => {
  const { tom, amy, ben, together } = await classAt('slides');
  tom.board.room!.putScenes('/deck', [{ name: '1', ppt: SLIDE }]);
  tom.board.changeScenePath('/deck/1');
  await together();
  // The tighter side decides, so the whole slide is in sight: 340 / 1280 on the small board, 700 /
  // 720 in the large window.
  const fills = (size: Size) => Math.min(size.width / SLIDE.width, size.height / SLIDE.height);
  for (const size of SIZES) {
    for (const viewer of [amy, ben]) viewer.resize(size);
    for (const { camera } of [amy, ben])
      expect(camera).toEqual({ centerX: near(0), centerY: near(0), scale: near(fills(size)) });
  }
  // Tom's board is wider than the slide.
  tom.write(0.01, 0.5);
  await together();
  // The left end of the stroke in board units. At 700 / 720 the teacher's 627 pixels from the
  // centre are about 645 units, just beyond the slide's edge at 640.
  const left = tom.camera.centerX - (0.49 * tom.size.width) / tom.camera.scale;
  expect(left).toBeLessThan(-SLIDE.width / 2);
  // Ben's left edge has to move past the stroke, though he did nothing himself.
  await vi.waitFor(() => {
    const { camera, size } = ben;
    expect(camera.centerX - size.width / 2 / camera.scale).toBeLessThan(left);
  }, PATIENCE);
});

it('counts a look around on a small board for the large one, and a size that came during an outage', async () => {
  const tom = await Viewer.enter('tom', { room: 'small', role: Role.teacher }, WINDOW);
  // Something must be on the page, because an empty one would keep its scale in the small window.
  tom.write(0.5, 0.5);
  tom.resize(SMALL);
  const { scale } = tom.camera;
  tom.scroll(0, 300);

  const isReconnecting = (wanted: boolean) =>
    vi.waitUntil(() => (tom.board.line === 'reconnecting') === wanted, PATIENCE);
  await boards.cut('small', 300);
  await isReconnecting(true);
  tom.scroll(0, 100);
  tom.board.setZoomScale('in');
  // Only the part of the scale that he chose himself. It is all that remains in the large window,
  // where the fit is 1.
  const zoom = tom.camera.scale / scale;
  expect(zoom).toBeGreaterThan(1.1);
  tom.resize(WINDOW);
  await isReconnecting(false);
  // 300 from before the outage and 100 from during it.
  expect(tom.camera).toEqual({ centerX: near(0), centerY: near(400), scale: near(zoom) });
});

it('leads an assistant until he looks around, also when he does so while his line is away', async () => {
  const tom = await Viewer.enter('tom', { room: 'assisted', role: Role.teacher }, WINDOW);
  const bob = await Viewer.enter('bob', { room: 'assisted', role: Role.assistant }, WINDOW);
  bob.board.setZoomScale('in');
  tom.board.setTool('blank-page');
  // His zoom on the page before does not count on the new one.
  await expectView(bob, cameraAt(0, 0));
  bob.board.setZoomScale('in');
  tom.scroll(0, 200);
  // Zooming with the button has not set him free: the teacher's next move takes him along, back at
  // scale 1.
  await expectView(bob, cameraAt(0, 200));
  await boards.cut('assisted', 300, bob.member.uuid);
  await vi.waitUntil(() => bob.board.line === 'reconnecting', PATIENCE);
  bob.scroll(0, 100);
  await vi.waitUntil(() => bob.board.line === 'fine', PATIENCE);
  // His scroll of 100 during the outage is gone; he is at the teacher's 200, not at 300.
  await expectView(bob, cameraAt(0, 200));
  // This scroll, with the line intact, is the one that frees him.
  bob.scroll(100, 0);
  tom.scroll(0, 200);
  // What the teacher opens is where she looks.
  await tom.board.putAV('film.mp4', 'video');
  const [film] = tom.board.room!.applianceManager.listPlugins();
  expect([film!.originX + film!.width / 2, film!.originY + film!.height / 2]).toEqual([0, 400]);
  // The film was put there after the teacher's last scroll. Once it has arrived, a camera still at
  // 200 shows that he no longer follows, not that he is merely late.
  await vi.waitUntil(() => bob.board.room!.applianceManager.listPlugins().length, PATIENCE);
  expect(bob.camera).toEqual(cameraAt(100, 200));
});

it('takes those who follow from one page to the other without a way between them', async () => {
  const tom = await Viewer.enter('tom', { room: 'jumps', role: Role.teacher }, WINDOW);
  const ben = await Viewer.enter('ben', { room: 'jumps' }, WINDOW);
  tom.scroll(0, 100);
  tom.board.setTool('blank-page');
  tom.scroll(0, 300);
  // His camera has come to rest there.
  await vi.waitUntil(() => ben.board.room!.state.cameraState.centerY === 300, PATIENCE);
  // Collected only once his camera rests at 300, so that the earlier moves are not among them.
  const cameras: CameraStateRecord[] = [];
  ben.board.room!.views!.views[0]!.callbacks.on('onCameraUpdated', (camera) => void cameras.push(camera));
  tom.board.changePage(0);
  await expectView(ben, cameraAt(0, 100));
  // Exactly one update. A glide between the pages would add values between 300 and 100.
  expect(cameras.map(({ centerY }) => centerY)).toEqual([100]);
});

it("shows the whole slide to those whose teacher has gone, and leaves a student's own full screen alone", async () => {
  const { tom, ben, together } = await classAt('left');
  tom.board.room!.putScenes('/deck', [{ name: '1', ppt: SLIDE }]);
  ben.board.zoomBoard('fullscreen');
  tom.board.changeScenePath('/deck/1');
  await together();
  expect(ben.board.isFullScreen).toBe(true);
  // The teacher's full screen is shared through the global state, and leaving it also ends the one
  // that Ben had opened himself.
  tom.board.zoomBoard('fullscreen');
  await vi.waitUntil(() => ben.board.globalState.isFullScreen, PATIENCE);
  tom.board.zoomBoard('fullscreenExit');
  await vi.waitUntil(() => !ben.board.isFullScreen, PATIENCE);
  tom.scroll(300, 300);
  // He must have followed away from the centre first, or the last check could pass without any
  // change.
  await vi.waitUntil(() => ben.camera.centerX, PATIENCE);
  await tom.member.act(() => tom.member.room.leave());
  await expectView(ben, cameraAt(0, 0, SMALL.width / SLIDE.width));
});
