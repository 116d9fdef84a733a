import { Synced } from '../../engine/index';
import { read } from '../../engine/synced';
import type { Random } from '../../engine/testing/simulation';
import { ApplianceNames, ShapeType } from '../appliances/appliance-names';
import type { ModelMouseEvent } from '../appliances/gesture';
import type { ComponentSnapshot } from '../components/appliance-component';
import type { BezierCurveRecord } from '../components/bezier-curve';
import type { ApplianceManager } from '../index';
import { EditorRectangleSpace } from '../index';
import { ViewMode } from '../members/view-state';
import type { TextareaBox } from '../text/textarea-records';
import { UndoStack } from '../undo/undo-stack';

/** Everything that a member can do to a board, done at random. */

type Operation = (board: ApplianceManager, random: Random) => void;

/** What a member's page keeps beside the board. */
interface Desk {
  undo: UndoStack;
  copied: ComponentSnapshot | null;
}
const desks = new WeakMap<ApplianceManager, Desk>();

function deskOf(board: ApplianceManager): Desk {
  const known = desks.get(board);
  if (known) return known;
  const options = {
    execute: board.execute.bind(board),
    onCanUndoStepsUpdate() {},
    onCanRedoStepsUpdate() {},
  };
  const desk = { undo: new UndoStack(options), copied: null };
  desks.set(board, desk);
  return desk;
}

type Result = ReturnType<ApplianceManager['delete']>;

const keep = (board: ApplianceManager, commit: Result) => commit && deskOf(board).undo.commit(commit);

const point = (random: Random) => ({ x: random.below(800) - 400, y: random.below(600) - 300 });

const curve = (random: Random): BezierCurveRecord => ({
  point1: point(random),
  point2: point(random),
  point3: point(random),
  hiddenPoints: random.below(20),
  cubic: [0, 0, 1, 0],
  distance: random.below(300),
});

/** As if the screen had found something under the pointer. */
function pointer(board: ApplianceManager, random: Random): ModelMouseEvent {
  const hits = board.scene.components.filter(() => random.chance(0.2));
  const box = hits.find((component) => component instanceof EditorRectangleSpace);
  const target = random.pick(['LT', 'RB', 'T', 'L', 'nonsense']);
  return {
    ...point(random),
    hitTestIdentifies: hits.map((component) => component.identifier),
    targetsMap: box && random.chance(0.5) ? { [box.identifier]: target } : {},
  };
}

/** A press with some moves; now and then its end gets lost. */
const drag: Operation = (board, random) => {
  keep(board, board.onMouseDown(pointer(board, random)));
  for (let i = random.below(4); i > 0; i--) keep(board, board.onMouseMove(pointer(board, random)));
  if (random.chance(0.95)) keep(board, board.onMouseUp(pointer(board, random)));
};

const chooseTool: Operation = (board, random) => {
  const partial = {
    currentApplianceName: random.pick(Object.values(ApplianceNames)),
    shapeType: random.pick(Object.values(ShapeType)),
  };
  keep(board, board.setMemberStateWithCommitter(partial).committer);
};

const textBox = (random: Random): TextareaBox => ({
  scale: 1,
  width: 10 + random.below(90),
  height: 20,
  textLines: [],
  originalText: random.pick(['', 'a', 'some text']),
});

const path = (random: Random): string[] =>
  random.pick([['init'], ['1'], ['2'], ['deck'], ['deck', 'a'], ['deck', 'b'], []]);

const strokes: Operation[] = [
  (board, random) => board.createBezierCurve(point(random)),
  (board, random) => board.updateBezierCurveTail(curve(random), random.below(2)),
  (board, random) => board.splitBezierCurveTail([curve(random), curve(random)], 0),
  (board) => board.addBezierCurveExtraSteups(),
  (board, random) => keep(board, board.completePencilPainting(1, random.below(9))),
  (board, random) => random.chance(0.2) && board.cancelPencilPainting(1, 1),
];

const selection: Operation[] = [
  (board, random) => {
    keep(
      board,
      board.setMemberStateWithCommitter({ currentApplianceName: ApplianceNames.selector }).committer,
    );
    drag(board, random);
  },
  (board, random) => random.chance(0.4) && keep(board, board.delete()),
  (board, random) => random.chance(0.5) && keep(board, board.duplicate(random.below(9), 1)),
  (board) => (deskOf(board).copied = board.copy()),
  (board, random) => {
    const { copied } = deskOf(board);
    if (copied && random.chance(0.5)) keep(board, board.paste(copied, 1, random.below(9)));
  },
  (board) => board.moveSelectedComponentsToTop(),
  (board) => board.moveSelectedComponentsToBottom(),
  (board, random) => board.lockImages(random.chance(0.3)),
  (board, random) =>
    keep(board, random.chance(0.5) ? board.onKeyDown({ kind: 'lock' }) : board.onKeyUp({ kind: 'lock' })),
];

const undo: Operation[] = [
  (board) => board.setEnableExecute(true),
  (board) => board.setEnableExecute(true),
  (board, random) => random.chance(0.1) && board.setEnableExecute(false),
  (board) => {
    deskOf(board).undo.setCurrentScenePath(`/${board.getCurrentScenePath().join('/')}`);
    deskOf(board).undo.undo();
  },
  (board) => deskOf(board).undo.redo(),
];

const scenes: Operation[] = [
  (board, random) => board.changeScene(path(random)),
  (board, random) => board.putScenes([], [{ name: `${random.below(3)}` }], random.below(4) - 1),
  (board, random) => {
    const ppt = { src: `${random.below(2)}.png`, width: 80, height: 60 };
    board.putScenes(
      ['deck'],
      [
        { name: 'a', ppt },
        { name: 'b', ppt },
      ],
    );
  },
  (board, random) => random.chance(0.3) && board.removeScenes(path(random)),
  (board, random) => random.chance(0.5) && board.moveScene(path(random), path(random)),
  (board, random) => random.chance(0.2) && keep(board, board.cleanCurrentScene(random.chance(0.5))),
];

const texts: Operation[] = [
  (board, random) => {
    keep(board, board.setMemberStateWithCommitter({ currentApplianceName: ApplianceNames.text }).committer);
    keep(board, board.onMouseDown(point(random)));
    keep(board, board.onMouseUp(point(random)));
    board.updateTextarea({ ...textBox(random), originalText: 'new text' });
  },
  (board, random) => board.updateTextarea(textBox(random)),
  (board, random) => board.updateTextarea(textBox(random), random.pick(board.scene.components)?.identifier),
  (board) => keep(board, board.releaseAllTextarea()),
  (board) => keep(board, board.updateTextareaFontSize(24)),
  (board, random) => keep(board, board.updateTextareaScale(1 + random.below(2))),
  (board, random) => {
    const size = { scale: 1, width: 30, height: 20 };
    const sizes = board.scene.components.map((component) => [component.identifier, size]);
    keep(board, board.updateTextareaFormat({ bold: random.chance(0.5) }, Object.fromEntries(sizes)));
  },
];

const members: Operation[] = [
  (board, random) => board.setMemberState({ strokeWidth: 1 + random.below(9) }),
  (board, random) => board.setViewState({ mode: random.pick(Object.values(ViewMode)) }),
  (board, random) =>
    board.setViewState({ originX: random.below(99), width: 800, height: 600, pixelWidth: 2.42 }),
  (board, random) =>
    board.setGlobalState({ [`k${random.below(3)}`]: random.chance(0.3) ? undefined : random.below(9) }),
];

const images: Operation[] = [
  (board, random) => {
    const uuid = `u${random.below(5)}`;
    board.insertImage({ uuid, centerX: 0, centerY: 0, width: 40, height: 30, locked: random.chance(0.2) });
  },
  (board, random) => board.completeImageUpload(`u${random.below(5)}`, 'x.png'),
  (board, random) => board.lockImage(`u${random.below(5)}`, random.chance(0.5)),
];

const plugins: Operation[] = [
  (board, random) =>
    board.insertPlugin('video2', { width: 9, height: 9, attributes: { src: random.below(9) } }),
  (board, random) =>
    board.updatePlugin(random.pick(board.scene.components)?.identifier ?? '', { originX: 1 }),
  (board, random) => board.removePlugin(random.pick(board.listPlugins())?.identifier ?? ''),
  (board, random) => board.putInvisiblePlugin('quiz', { at: random.below(9) }),
  (board) => board.updateAttributesInvisiblePlugin('quiz', { done: true }),
  (board) => board.removeInvisiblePlugin('quiz'),
];

/** Drags and changes of the tool come often: most of the board is made by them. */
export const operations: readonly Operation[] = [
  ...Array.from({ length: 16 }, () => [drag, chooseTool]).flat(),
  ...[strokes, selection, undo, texts].flatMap((group) => [...group, ...group]),
  ...[scenes, members, images, plugins].flat(),
  (board, random) => keep(board, board.onMouseLeave(pointer(board, random))),
];

/** All that a renderer may read of a component. */
export const look = (component: Synced): string =>
  JSON.stringify(
    component.$class.slots.map((_, slot) => read(component, slot)),
    (_key, value: unknown) => (value instanceof Synced ? value.identifier : value),
  );
