/*
 * Plays random lessons of four people in one room over failing connections, and checks that their
 * boards settle on the same state. One seeded dice picks who acts, the deed and its arguments, and
 * where cuts and pauses fall; a seed therefore repeats the choices, though not the exact timing of
 * messages. Deeds go through a `Viewer` to its board or straight to its room. After the last step
 * the teacher's board is the measure: shared state must be equal to his, and whoever follows him
 * must see what he sees.
 */
import { expect, it, vi } from 'vitest';
import { finishedProgress, type CoursewareRecord } from '../../wire/resources';
import { Role } from '../../wire/rest';
import { ViewMode, type CameraStateRecord, type Rectangle } from '../../whiteboard/types';
import { dice } from '../testing/dice';
import { PATIENCE, withBoards, Viewer } from '../testing/viewer';

const boards = withBoards();

/**
 * A random resize draws from the first three, as `n` stays below 3. The tall fourth size comes at
 * the end of the test.
 */
const SIZES = [
  { width: 1280, height: 700 },
  { width: 1280, height: 520 },
  { width: 340, height: 600 },
  { width: 700, height: 1000 },
] as const;

const FILES = ['a', 'b', 'c'].map((id): CoursewareRecord => ({
  resourceUuid: id,
  resourceName: `File ${id}`,
  ext: 'pptx',
  size: 1,
  url: '',
  updateTime: 1,
  convert: true,
  taskUuid: `task ${id}`,
  taskProgress: finishedProgress(
    [1, 2, 3].map((page) => ({ ppt: { width: 960, height: 540, src: `http://cdn/${id}/${page}.png` } })),
  ),
}));

const TOOLS = ['selection', 'eraser', 'square'];

/** What one person does. `n` is below 3. */
type Deed = (viewer: Viewer, n: number, file: string) => unknown;

/**
 * Guards deeds that the board wouldn't put off by itself. Page turns go without it, because
 * `changePage` postpones them until the room can be written.
 */
const canWrite = ({ board: { room } }: Viewer) => room!.isWritable && room!.phase === 'connected';

const ANYBODY: Record<string, Deed> = {
  resizes: (viewer, n) => viewer.resize(SIZES[n]!),
  scrolls: (viewer, n) => viewer.board.hasPermission && viewer.scroll(40 * n - 50, 30),
  writes: (viewer, n) => canWrite(viewer) && viewer.write(0.3 * n + 0.1, 0.9),
  'takes up': (viewer, n) => {
    if (!canWrite(viewer)) return;
    // From then on the room keeps what can be taken back.
    viewer.board.room!.disableSerialization = false;
    viewer.board.setTool(TOOLS[n]!);
  },
  // The file serves as a second die here: with `n` = 1 the pointer goes from (0.4, 0.5) to (0.5,
  // 0.2) for "a", and to (0.5, 0.9) for the others.
  presses: (viewer, n, file) =>
    canWrite(viewer) && viewer.press({ x: 0.3 * n + 0.1, y: 0.5 }, { x: 0.5, y: file === 'a' ? 0.2 : 0.9 }),
  types: (viewer, n) => {
    if (!canWrite(viewer)) return;
    viewer.board.setTool('text');
    viewer.press({ x: 0.3 * n + 0.1, y: 0.3 });
    // Types nothing, "wo" or "word", so a text that was begun and left empty occurs too.
    viewer.type('words'.slice(0, 2 * n));
  },
  'types on': (viewer, n) => viewer.type(`other words ${n}`),
  'takes back': (viewer, n) =>
    canWrite(viewer) && (n ? viewer.board.room!.undo() : viewer.board.room!.redo()),
  deletes: (viewer) => canWrite(viewer) && viewer.board.room!.delete(),
  // One draw in three clears, so that shapes have a chance to pile up.
  clears: (viewer, n) => n === 0 && canWrite(viewer) && viewer.board.clearScene(),
  zooms: ({ board }, n) => board.hasPermission && board.setZoomScale(n ? 'in' : 'out'),
  'turns on': ({ board }) => board.changeFooterMenu('next_page'),
  'turns back': ({ board }) => board.changeFooterMenu('prev_page'),
  'turns to': ({ board }, n) => board.changePage(n),
  'fills the screen': ({ board }, n) => board.zoomBoard(n ? 'fullscreen' : 'fullscreenExit'),
};
const HOSTS: Record<string, Deed> = {
  'adds a page': ({ board }) => board.totalPage < 5 && board.setTool('blank-page'),
  opens: (viewer, _n, file) => canWrite(viewer) && viewer.board.putSceneByResourceUuid(file),
  closes: ({ board }, _n, file) => board.closeMaterial(file),
  'goes to the board': ({ board }) => board.changeSceneItem('init'),
  'goes to': ({ board }, _n, file) =>
    board.resourcesList.some(({ resourceUuid }) => resourceUuid === file) && board.changeSceneItem(file),
  'lets amy write or not': (viewer) => canWrite(viewer) && viewer.board.switchPermission('amy2'),
};

/**
 * What has to be equal for everybody. Camera and size are left out, since windows differ. A tab
 * counts its pages from 0 and the board from 1, hence the + 1.
 */
const seen = ({ board, path }: Viewer) => ({
  path,
  page: `${board.currentPage} of ${board.totalPage}`,
  tabs: board.resourcesList.map((tab) => `${tab.resourceUuid} ${tab.currentPage + 1} of ${tab.totalPage}`),
  tab: board.activeSceneName,
  shared: board.room!.state.globalState,
  shapes: board.room!.applianceManager.scene.components.map((shape) => [
    shape.identifier,
    [shape.originX, shape.originY, shape.width, shape.height],
    'textareaBox' in shape && shape.textareaBox,
  ]),
});

/** What was done while the line was away, and hasn't reached the room. */
const waitingAt = ({ board }: Viewer) => ({
  deeds: Reflect.get(board, 'postponed') as unknown,
  text: Reflect.get(board.room!, 'heldText') as unknown,
});

/**
 * The scale is compared in whole percent: 0.667 becomes 67.
 */
const rounded = ({ centerX, centerY, scale }: CameraStateRecord) =>
  [centerX, centerY, 100 * scale].map(Math.round);

type Edges = readonly [left: number, top: number, right: number, bottom: number];

const edgesOf = ({ originX, originY, width, height }: Rectangle): Edges => [
  originX,
  originY,
  originX + width,
  originY + height,
];

/**
 * The visible part in board coordinates: 1280 by 700 pixels at scale 2 around (0, 0) give [-320,
 * -175, 320, 175].
 */
const visionOf = ({ camera: { centerX, centerY, scale }, size }: Viewer): Edges => {
  const [x, y] = [size.width / scale / 2, size.height / scale / 2];
  return [centerX - x, centerY - y, centerX + x, centerY + y];
};

/** How far something that one sees reaches beyond what another one sees; of a slide's page only what is on it counts. */
function missingOf(shown: Viewer, viewer: Viewer): number {
  const { ppt, components } = shown.board.room!.applianceManager.scene;
  const vision = visionOf(shown);
  const [left, top, right, bottom] = visionOf(viewer);
  const things = components.filter((shape) => 'selectable' in shape).map(edgesOf);
  if (ppt) things.push([-ppt.width / 2, -ppt.height / 2, ppt.width / 2, ppt.height / 2]);
  // Without a slide the whole view of `shown` has to be visible. With one, empty margins may
  // differ, so the slide and the shapes are checked one by one.
  const missing = (ppt ? things : [vision]).map((thing) => {
    // Cuts the thing down to what `shown` sees of it; nobody has to see more than that.
    const [from, above] = [Math.max(thing[0], vision[0]), Math.max(thing[1], vision[1])];
    const [to, below] = [Math.min(thing[2], vision[2]), Math.min(thing[3], vision[3])];
    // Something from -480 to 480 misses 80 for a viewer who sees -400 to 400. The result is
    // negative when there is room to spare on every side.
    return from > to || above > below ? 0 : Math.max(left - from, top - above, to - right, below - bottom);
  });
  // There is at least one entry, the slide or the view, so this can't become -Infinity.
  return Math.max(...missing);
}

/**
 * The first of `people` is the one whom the others are compared with.
 */
async function expectAgreement(people: readonly Viewer[]): Promise<void> {
  const [tom] = people as [Viewer];
  for (const viewer of people)
    await vi.waitFor(() => {
      expect(viewer.board.line).toBe('fine');
      // Boards could agree by chance while a deed still waits to change them, so the queues must
      // be empty as well.
      expect(waitingAt(viewer)).toEqual({ deeds: new Map(), text: undefined });
      // Reads tom's state anew on each try, as it may still be changing too.
      expect(seen(viewer)).toEqual(seen(tom));
    }, PATIENCE);
  const { tabs, tab, page } = seen(tom);
  // The page counter and the record of the open tab are kept separately; this ties them together,
  // as in "b 2 of 3".
  expect(tabs).toContain(`${tab} ${page}`);
  for (const viewer of people.filter(
    ({ board }) => board.room!.state.broadcastState.mode === ViewMode.Follower,
  ))
    await vi.waitFor(() => expect(missingOf(tom, viewer)).toBeLessThan(0.5), PATIENCE);
}

/** More of them with COUNT, or one alone with SEED. */
const { SEED, COUNT = 4 } = process.env;
const seeds = SEED ? [Number(SEED)] : Array.from({ length: Number(COUNT) }, (_, i) => i + 1);

it.each(seeds)('people on bad lines end with the same page, tabs and view (%d)', async (seed) => {
  const place = { room: `people${seed}`, config: { courseWareList: FILES } };
  const tom = await Viewer.enter('tom', { ...place, role: Role.teacher }, SIZES[0]);
  const bob = await Viewer.enter('bob', { ...place, role: Role.assistant }, SIZES[1]);
  const people = [
    tom,
    bob,
    await Viewer.enter('amy', place, SIZES[2]),
    await Viewer.enter('ben', place, SIZES[2]),
  ];
  // Every choice draws from this one sequence. Another roll, or another order of the deeds,
  // changes what a given seed plays.
  const roll = dice(seed);
  const story: string[] = [];
  try {
    for (let step = 0; step < 120; step++) {
      const viewer = people[roll(4)]!;
      const deeds = Object.entries(viewer === tom || viewer === bob ? { ...ANYBODY, ...HOSTS } : ANYBODY);
      const [name, deed] = deeds[roll(deeds.length)]!;
      const [n, file] = [roll(3), FILES[roll(3)]!.resourceUuid];
      // Noted before the deed runs, so that one that throws is the last line of the story.
      story.push(`${viewer.member.uuid} ${name} (${n}, ${file})`);
      await deed(viewer, n, file);
      // With `n` at 1 or 2 the cut names the person who has just acted, with 0 nobody in
      // particular.
      if (roll(60) === 0) await boards.cut(place.room, 100 + roll(300), n ? viewer.member.uuid : undefined);
      // Three steps in four follow without this pause, so that deeds of several people cross on
      // their way.
      if (roll(4) === 0) await new Promise((resolve) => setTimeout(resolve, roll(60)));
      if (roll(15) === 0)
        await vi.waitUntil(() => people.every(({ board }) => board.line === 'fine'), PATIENCE);
    }
    // Also for an outage that has only just begun.
    await new Promise((resolve) => setTimeout(resolve, 500));
    // An assistant's zoom lasts until she moves her view.
    tom.scroll(0, 9);
    await expectAgreement(people);
    // Beside a slide, if one is shown.
    tom.write(0.005, 0.5);
    await expectAgreement(people);
    // What was written beside the view on the latest size has come into sight then.
    tom.resize(SIZES[3]);
    tom.resize(SIZES[0]);
    const before = rounded(tom.camera);
    // The list is built before the first resize, so it ends with the size that tom has now. Going
    // through the others must not make his view drift.
    for (const size of [...SIZES, tom.size]) tom.resize(size);
    expect(rounded(tom.camera)).toEqual(before);
  } catch (error) {
    // The steps become the message, and the failed expectation stays readable as the cause.
    throw new Error(story.join('\n'), { cause: error });
  }
});
