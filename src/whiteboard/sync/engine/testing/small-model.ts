/*
 * Models a shared board in which the scenes hold components and a record for each entered member
 * points to the stroke that member is drawing. Board methods act for whoever getAuthorId names:
 * onEnter must have stored that author's record before begin, extend or complete can work, while
 * selection is marked on the components themselves. Lists and records are replaced by new ones,
 * not changed in place. The declarations at the end tie the classes to one shared member table,
 * and the library is built from the same table.
 */
import {
  createLibrary,
  declareClass,
  event,
  formatOf,
  getAuthorId,
  getUser,
  noEffects,
  PilvoVersion,
  Synced,
  withFields,
  type ClassEntry,
  type Member,
} from '../index';

/** A board with scenes, strokes and selections: small, but with every trait of the real model. */

const value = (name: string): Member => ({ name, type: 'property', mode: 'value', isPublic: true });
const getter = (name: string): Member => ({ name, type: 'property', mode: 'readonly', isPublic: true });
const method = (name: string): Member => ({ name, type: 'method', isPublic: true, parameters: [] });
const hidden = (name: string): Member => ({ ...method(name), isPublic: false });

/**
 * The keys are the class ids that the declareClass calls below repeat, so a member added to a
 * class belongs here too. Stroke lists locked as a getter, while Component has it as a value.
 */
const classes = {
  0: { objectFormatId: 1, members: ['x', 'y', 'selectedBy', 'locked'].map(value) },
  1: { objectFormatId: 2, members: [value('points'), value('isPainting'), getter('locked')] },
  2: { objectFormatId: 3, members: [value('name'), value('components')] },
  3: { objectFormatId: 4, members: ['memberId', 'userId', 'color', 'painting'].map(value) },
  4: {
    objectFormatId: 5,
    members: [
      ...['scenes', 'current', 'members', 'globalState', 'told'].map(value),
      getter('scene'),
      ...'addScene changeScene removeScene begin extend complete select move remove duplicate clean swap setGlobalState explode memberIds'
        .split(' ')
        .map(method),
      ...'onEnter onLeave onAnyEvent'.split(' ').map(hidden),
    ],
  },
} satisfies Record<number, ClassEntry>;

export interface Point {
  x: number;
  y: number;
}

interface ComponentFields extends Point {
  selectedBy: number | undefined;
  locked: boolean | undefined;
}

export class Component extends withFields<ComponentFields>()(Synced) {
  constructor({ x, y }: Point) {
    super();
    this.x = x;
    this.y = y;
  }
}

export class Stroke extends Component {
  /**
   * With declare, TypeScript emits no field of its own, so nothing is defined on the instance over
   * what the base class set up.
   */
  declare points: readonly Point[];
  declare isPainting: boolean;
  constructor(point: Point) {
    super(point);
    this.points = [point];
    this.isPainting = true;
  }
  /** A computed view in place of the base's value. */
  override get locked(): boolean {
    // A stroke is locked while it is being drawn, so move passes over it until complete or onLeave
    // clears isPainting.
    return this.isPainting;
  }
  push(point: Point): void {
    this.points = this.points.concat([point]);
  }
}

export class Scene extends Synced {
  declare name: string;
  declare components: readonly Component[];
  constructor(name: string) {
    super();
    this.name = name;
    this.components = [];
  }
}

class MemberRecord extends Synced {
  declare memberId: number;
  declare userId: string;
  declare color: readonly number[];
  declare painting: Stroke | null;
  constructor(memberId: number, userId: string, color: readonly number[]) {
    super();
    this.memberId = memberId;
    this.userId = userId;
    this.color = color;
    this.painting = null;
  }
}

export class Board extends Synced {
  declare scenes: readonly Scene[];
  declare current: Scene;
  declare members: Readonly<Record<string, MemberRecord>>;
  declare globalState: Readonly<Record<string, unknown>>;
  /** Custom events that reached the model. */
  declare told: readonly string[];

  constructor() {
    super();
    // The same Scene object has to be in both places: removeScene and swap find the current scene
    // by identity.
    this.current = new Scene('init');
    this.scenes = [this.current];
    this.members = {};
    this.globalState = {};
    this.told = [];
  }

  get scene(): Scene {
    return this.current;
  }

  addScene(name: string): void {
    if (!this.scenes.some((s) => s.name === name)) this.scenes = this.scenes.concat([new Scene(name)]);
  }

  changeScene(index: number): void {
    // An index past the end wraps round: with 3 scenes, 4 gives scene 1.
    this.current = this.scenes[index % this.scenes.length]!;
    // Open strokes are let go for all members, so a later extend does nothing until the next
    // begin.
    for (const member of Object.values(this.members)) member.painting = null;
  }

  removeScene(): void {
    // The last scene stays, so the remainder in changeScene never divides by zero.
    if (this.scenes.length < 2) return;
    // Filtering comes before the change of scene; the other way round, the newly chosen scene
    // would be dropped.
    this.scenes = this.scenes.filter((s) => s !== this.current);
    this.changeScene(0);
  }

  begin(point: Point): Stroke {
    const stroke = new Stroke(point);
    this.author.painting = stroke;
    this.current.components = this.current.components.concat([stroke]);
    return stroke;
  }

  extend(point: Point): void {
    this.author.painting?.push(point);
  }

  /**
   * Gives the number of points in the finished stroke, so begin and two extends return 3, or 0
   * when none is open.
   */
  complete(): number {
    const { painting } = this.author;
    if (!painting) return 0;
    painting.isPainting = false;
    this.author.painting = null;
    return painting.points.length;
  }

  /** One component has one holder at a time. */
  select(identifiers: readonly string[]): void {
    // The list replaces the author's earlier selection. If author 1 holds A and selects only B, A
    // is released, and B is taken unless someone already holds it.
    for (const component of this.current.components)
      if (identifiers.includes(component.identifier)) component.selectedBy ??= getAuthorId();
      else if (component.selectedBy === getAuthorId()) component.selectedBy = undefined;
  }

  move(dx: number, dy: number): void {
    for (const component of this.selected) {
      if (component.locked) continue;
      component.x += dx;
      component.y += dy;
    }
  }

  remove(): void {
    const gone = this.selected;
    this.current.components = this.current.components.filter((c) => !gone.includes(c));
  }

  /** How many objects this makes depends on what others do before. */
  duplicate(): void {
    // At most three are copied, each one to the right. A stroke's copy starts from its x and y
    // alone, not from its points.
    const copies = this.selected.slice(0, 3).map((c) => {
      const { x, y } = c;
      return c instanceof Stroke ? new Stroke({ x: x + 1, y }) : new Component({ x: x + 1, y });
    });
    this.current.components = this.current.components.concat(copies);
  }

  clean(): void {
    this.current.components = [];
  }

  /** Takes the selection to the next scene: out of one container and into another. */
  swap(): void {
    // Taken before remove, since afterwards the getter would find nothing in the current scene.
    const moved = this.selected;
    const next = this.scenes[(this.scenes.indexOf(this.current) + 1) % this.scenes.length]!;
    this.remove();
    // Read after remove, because with a single scene next is the current one, and an earlier read
    // would list the moved components twice.
    next.components = next.components.concat(moved);
  }

  setGlobalState(partial: Record<string, unknown>): Readonly<Record<string, unknown>> {
    // Given {a: 1, b: 2}, a partial of {a: undefined, c: 3} leaves {b: 2, c: 3}; the earlier
    // record is untouched.
    const next = { ...this.globalState };
    for (const [key, item] of Object.entries(partial))
      if (item === undefined) delete next[key];
      else next[key] = item;
    this.globalState = next;
    return next;
  }

  /** Writes, makes something, and fails when the scene is full: nothing of it may stay. */
  explode(limit: number): void {
    this.begin({ x: 0, y: 0 });
    this.globalState = {};
    // The new stroke counts too: 2 components and a limit of 2 make 3, which throws after both
    // writes.
    if (this.current.components.length > limit) throw new Error('full');
  }

  memberIds(): number[] {
    // Integer-like keys are enumerated in ascending order, so member 7 entering before member 3
    // still gives [3, 7].
    return Object.values(this.members).map((m) => m.memberId);
  }

  onEnter(_name: string, device: string): void {
    const id = getAuthorId();
    // The colour is built from the inputs alone: id 2 on a device named "ipad" gives [2, 4].
    const member = new MemberRecord(id, getUser(id).userId, [id, device.length]);
    this.members = { ...this.members, [id]: member };
  }

  onLeave(): void {
    const { [getAuthorId()]: gone, ...rest } = this.members;
    // The unfinished stroke stays in its scene but is no longer locked, so others can move it.
    if (gone?.painting) gone.painting.isPainting = false;
    this.members = rest;
  }

  onAnyEvent(name: string, payload: unknown, scope: string): void {
    if (scope !== 'system') this.told = this.told.concat([`${getAuthorId()} ${name} ${String(payload)}`]);
  }

  /**
   * Undefined at run time for an author without a record, despite the type; begin would then
   * throw.
   */
  private get author(): MemberRecord {
    return this.members[getAuthorId()]!;
  }

  private get selected(): Component[] {
    return this.current.components.filter((c) => c.selectedBy === getAuthorId());
  }
}

declareClass({ classId: 0, clazz: Component, members: classes[0].members });
declareClass({
  classId: 1,
  clazz: Stroke,
  superClass: Component,
  members: classes[1].members,
  data: ['points'],
});
declareClass({ classId: 2, clazz: Scene, members: classes[2].members, holds: 'components' });
declareClass({ classId: 3, clazz: MemberRecord, members: classes[3].members });
// The pattern matches every event name, so it is the scope check in onAnyEvent that keeps system
// events out of told.
declareClass({
  classId: 4,
  clazz: Board,
  members: classes[4].members,
  memberDecorators: {
    memberIds: [noEffects],
    onEnter: [event('Enter')],
    onLeave: [event('Leave')],
    onAnyEvent: [event(/.*/)],
  },
});

export const smallLibrary = createLibrary(Board, {
  identifier: 'small',
  version: '1',
  pilvo: PilvoVersion,
  ...formatOf(classes),
  classes,
});
