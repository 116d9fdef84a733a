/*
 * Lets two students draw while a teacher turns pages at random and lines lag or break, then
 * compares what each board holds with what the writers noted. A `Writer` notes the page of a
 * stroke when it begins; `strokesOf` reads the same mapping back from a board. The one `roll`
 * drives both the steps and the delays, so it is set from the seed before anybody enters.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import { Role } from '../../wire/rest';
import { dice } from '../testing/dice';
import { slowBoardLines } from '../testing/slow-board';
import { PATIENCE, withBoards, Viewer } from '../testing/viewer';

const boards = withBoards();
let roll = dice(0);
/** Most lines lag a little; now and then one hangs. */
beforeAll(() => slowBoardLines(() => (roll(300) ? roll(80) : 800)));

const SIZE = { width: 1280, height: 700 };

const modelOf = ({ board }: Viewer) => board.room!.applianceManager;

/** Of each stroke, by its identifier. */
type Pages = Record<string, string>;

function strokesOf(viewer: Viewer): Pages {
  const { scenes } = modelOf(viewer);
  const strokes = scenes
    .listAllScenes()
    .flatMap((path) => scenes.getScene(path)!.components.map(({ identifier }) => [identifier, path.join()]));
  return Object.fromEntries(strokes) as Pages;
}

/** Draws one line after the other, a piece at a time, and knows where it began each. */
class Writer {
  readonly pages: Pages = {};
  private isDrawing = false;

  constructor(readonly viewer: Viewer) {}

  /**
   * One step of a stroke: the first call begins it, later ones lengthen it, and a multiple of 3
   * ends it, so 43 extends and 42 completes. A skipped call leaves `isDrawing` as it is, and the
   * stroke goes on after the outage.
   */
  goOn(x: number): void {
    const { room } = this.viewer.board;
    // A page takes no input while its line is lost.
    if (!room!.isWritable || room!.phase !== 'connected') return;
    const model = modelOf(this.viewer);
    const point = { x, y: 0 };
    if (!this.isDrawing) {
      // Read before the curve is made, since this is the page the stroke has to stay on even if
      // the teacher turns during it.
      const page = model.getCurrentScenePath().join();
      this.pages[model.createBezierCurve(point)!.identifier] = page;
      this.isDrawing = true;
    } else if (x % 3) {
      const curve = { point1: point, point2: point, point3: point, hiddenPoints: 1, distance: 9 };
      model.updateBezierCurveTail({ ...curve, cubic: [0, 0, 1, 0] }, 0);
    } else {
      model.completePencilPainting(x, 0);
      this.isDrawing = false;
    }
  }
}

/** More of them with COUNT, or one alone with SEED. */
const { SEED, COUNT = 2 } = process.env;
/**
 * Without SEED the seeds are 1 and 2; SEED=7 runs that one alone.
 */
const seeds = SEED ? [Number(SEED)] : Array.from({ length: Number(COUNT) }, (_, i) => i + 1);

it.each(seeds)('each stroke ends on the page on which it was made (%d)', async (seed) => {
  roll = dice(seed);
  const place = { room: `strokes${seed}` };
  const tom = await Viewer.enter('tom', { ...place, role: Role.teacher }, SIZE);
  const people = [tom, await Viewer.enter('amy', place, SIZE), await Viewer.enter('ben', place, SIZE)];
  const writers = people.slice(1).map((viewer) => new Writer(viewer));
  for (const { viewer } of writers) void tom.board.switchPermission(viewer.member.uuid);
  for (let page = 2; page <= 3; page++) tom.board.setTool('blank-page');
  await vi.waitUntil(
    () => writers.every(({ viewer: { board } }) => board.hasPermission && board.totalPage === 3),
    PATIENCE,
  );
  for (let step = 0; step < 400; step++) {
    if (roll(8)) writers[roll(2)]!.goOn(roll(100));
    else tom.board.changePage(roll(3));
    if (roll(150) === 0) await boards.cut(place.room, roll(300), people[roll(3)]!.member.uuid);
    await new Promise((resolve) => setTimeout(resolve, roll(20)));
  }
  // She comes after all the drawing, so she can only have the strokes from what the room kept.
  people.push(await Viewer.enter('eve', place, SIZE));
  // Strokes still unfinished at the end count too, as they are noted when they begin.
  const made = Object.assign({}, ...writers.map(({ pages }) => pages)) as Pages;
  for (const viewer of people) await vi.waitFor(() => expect(strokesOf(viewer)).toEqual(made), PATIENCE);
  // If all strokes lay on one page, the comparison above would say nothing about mixing pages up.
  expect(new Set(Object.values(made)).size).toBeGreaterThan(1);
});
