import { Image, type GeneratedAction } from '../../engine/index';
import { MemorySequencer } from '../../engine/testing/sequencer';
import { ApplianceNames } from '../appliances/appliance-names';
import type { ModelMouseEvent } from '../appliances/gesture';
import { shellOf } from '../components/scene-node';
import library, { type ApplianceManager, type Editable } from '../index';

export interface ClassOfMembers {
  boards: ApplianceManager[];
  /** Lets everything arrive that is on its way. */
  settle(): void;
  leave(board: ApplianceManager): void;
}

/** Members of one room, with their undo switched on, whose lines wait until the test lets them speak. */
export function meet(count: number): ClassOfMembers {
  const service = new MemorySequencer(() => 0);
  const lines: (() => void)[] = [];
  const settle = () => {
    for (let send = lines.shift(); send; send = lines.shift()) send();
  };
  const sessions = new Map<ApplianceManager, string>();
  const join = (name: string): ApplianceManager => {
    let session = '';
    let image!: Image;
    const onGeneratedActionFrame = ({ c, name: m, text }: GeneratedAction) =>
      lines.push(() => service.receive(session, { t: 'act', c, m, p: JSON.parse(text) }));
    session = service.connect(name, null, (message) => {
      if (message.t === 'welcome')
        image = new Image({
          library,
          snapshotFrame: message,
          actionFrames: message.frames,
          callbacks: { onGeneratedActionFrame },
        });
      if (message.t === 'f') lines.push(() => image.appendActionFrames([message]));
      if (message.t !== 'written') return;
      const { member } = message;
      lines.push(() => (member === null ? image.removeAllocatedUser() : image.setAllocatedUser(member)));
    });
    service.receive(session, { t: 'write', q: 1, on: true, device: 'desktop' });
    settle();
    const board = image.trigger as ApplianceManager;
    board.setEnableExecute(true);
    sessions.set(board, session);
    return board;
  };
  const boards = Array.from({ length: count }, (_, i) => join(`member${i + 1}`));
  settle();
  const leave = (board: ApplianceManager) => {
    settle();
    service.receive(sessions.get(board)!, { t: 'write', q: 2, on: false, device: '' });
    settle();
  };
  return { boards, settle, leave };
}

/** A press, its way and its end; gives what the end commits. What lies under the press is named first. */
export function drag(
  board: ApplianceManager,
  hit: Partial<ModelMouseEvent>,
  ...points: [x: number, y: number][]
): ReturnType<ApplianceManager['onMouseUp']> {
  const [[x, y] = [0, 0], ...moves] = points;
  board.onMouseDown({ x, y, ...hit });
  for (const [mx, my] of moves) board.onMouseMove({ x: mx, y: my });
  const [endX, endY] = points.at(-1) ?? [0, 0];
  return board.onMouseUp({ x: endX, y: endY });
}

/** Draws a rectangle from one point to the other. */
export function drawRectangle(board: ApplianceManager, ...points: [x: number, y: number][]): Editable {
  board.setMemberState({ currentApplianceName: ApplianceNames.rectangle });
  drag(board, {}, ...points);
  return board.scene.components.at(-1) as Editable;
}

/** Draws the selection open around the components. */
export function select(board: ApplianceManager, ...components: Editable[]): void {
  board.setMemberState({ currentApplianceName: ApplianceNames.selector });
  const { originX: x, originY: y, width, height } = shellOf(components)!;
  drag(board, {}, [x - 9, y - 9], [x + width + 9, y + height + 9]);
}
