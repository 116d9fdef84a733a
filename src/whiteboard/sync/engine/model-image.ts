import { createAtom } from 'mobx';
import { MAX_ACTION_BYTES, type BoardFrame, type BoardServiceMessage, type Json } from '../../../wire/board';
import { batch, countOfChanges, isObserving, ownChange } from './batch';
import { AdminObserverId, EventScope } from './context';
import { asError } from './errors';
import { attach, handleEvent, type Host, type Library } from './library';
import { pack, unpack } from './packing';
import { CHECKED, freeze } from './plain';
import { capture, loadSnapshot, reachable, type Capture, type SnapshotRow } from './snapshot';
import { execute, newRun, undo, type Run, type Synced } from './synced';
import { scopeOf } from './toolkit/identifiers';

/** Phases of one connection's copy of the model. */
export enum ImagePhase {
  /** Calls and frames are taken. */
  Working = 'working',
  /** Values stay readable until the next image has taken over. */
  Destroyed = 'destroyed',
}

/** What a connection brings for its image. */
export type SnapshotFrame = Pick<
  Extract<BoardServiceMessage, { t: 'welcome' }>,
  'snap' | 'session' | 'ack' | 'member'
>;

type EffectiveFrame = Exclude<BoardFrame, { k: 'void' }>;

/** One call of the model, ready to run as often as it must. */
interface Action {
  kind: 'act' | 'evt' | 'system';
  name: string;
  args: unknown[];
  run: Run;
}

/** An own action on its way to the service. */
export interface GeneratedAction extends Action {
  kind: 'act' | 'evt';
  c: number;
  /** Packed arguments as JSON text. */
  text: string;
  /** Why its latest run failed. It keeps its place: at its confirmed one it may succeed. */
  failure: Error | null;
}

/** A custom event, once it has its place among all actions. */
export interface FiredEvent {
  event: string;
  payload: unknown;
  authorId: number;
}

export interface ImageCallbacks {
  onModified?(): void;
  onPhaseChanged?(phase: ImagePhase): void;
  onGeneratedActionFrame?(action: GeneratedAction): void;
  /** One action was skipped, here and everywhere. */
  onCatchErrorWhenAppendFrame?(frame: BoardFrame, error: Error): void;
  onIllusionQueueLengthChanged?(length: number): void;
  onEventFire?(event: FiredEvent): void;
}

export interface ImageOptions {
  library: Library;
  snapshotFrame: SnapshotFrame;
  /** What followed the snapshot. */
  actionFrames?: readonly BoardFrame[];
  /** Its objects carry over, and in the same session its waiting actions too. */
  originalImage?: Image;
  callbacks?: ImageCallbacks;
}

const parse = (text: string): unknown[] => readArguments(JSON.parse(text) as Json[]);

function readArguments(packed: Json[]): unknown[] {
  const args = unpack(packed) as unknown[];
  return CHECKED ? freeze(args) : args;
}

/** The author runs what the others will get, so it is packed first. */
function packArguments(args: unknown[]): string {
  const text = JSON.stringify(pack(args));
  // A letter has three bytes at most: short texts needn't be counted.
  if (text.length * 3 > MAX_ACTION_BYTES && new TextEncoder().encode(text).length > MAX_ACTION_BYTES)
    throw new Error('too much for one action');
  return text;
}

/**
 * One connection's copy of the model. It holds the confirmed state and, on top of it, the own actions
 * that the service hasn't confirmed yet. When something foreign comes between, those are taken back and
 * run again behind it.
 */
export class Image implements Host {
  phase = ImagePhase.Working;
  modifiable = true;
  /** Service time of the newest frame, ms. */
  timestamp = 0;
  frameId = 0;
  trigger!: Synced;
  private readonly library: Library;
  private readonly callbacks: ImageCallbacks;
  private readonly session: string;
  private member: number | null;
  private readonly memberAtom = createAtom('member');
  /** Number of the last own action of this session. */
  private count = 0;
  private queue: GeneratedAction[] = [];
  private carried: ReadonlyMap<string, Synced> | null = null;
  /** Events up to this frame are past. */
  private heard = Infinity;
  private fired: FiredEvent[] = [];

  constructor({ library, snapshotFrame, actionFrames = [], originalImage, callbacks = {} }: ImageOptions) {
    this.library = library;
    this.callbacks = callbacks;
    this.session = snapshotFrame.session;
    this.member = snapshotFrame.member;
    batch(() => {
      if (originalImage) this.takeOver(originalImage);
      this.load(snapshotFrame.snap);
      const own = actionFrames.filter((frame) => frame.s === this.session && 'c' in frame).length;
      this.queue = this.queue.filter((action) => action.c > snapshotFrame.ack - own);
      this.append(actionFrames, false);
      this.heard = 0;
      this.carried = null;
    });
  }

  /** Own actions that the service hasn't confirmed, oldest first. */
  get waiting(): readonly GeneratedAction[] {
    return this.queue;
  }

  /** A local call: runs at once, gives its result and goes out. When it throws, nothing has happened. */
  call(kind: 'act' | 'evt', name: string, args: unknown[]): unknown {
    if (this.phase !== ImagePhase.Working || !this.modifiable || this.member === null)
      throw new Error('the board is not writable now');
    const text = packArguments(args);
    const ahead = kind === 'act' && this.read(() => this.library.ahead(this.trigger, name));
    if (ahead) this.call('act', ahead[0], [ahead[1]]);
    const c = this.count + 1;
    const run = newRun(this.member, `${this.member}.${c}`);
    const action: GeneratedAction = { kind, name, args: parse(text), run, c, text, failure: null };
    const change = () => {
      const result = execute(run, () => this.perform(action));
      this.count = c;
      this.queue.push(action);
      this.callbacks.onGeneratedActionFrame?.(action);
      return result;
    };
    return ownChange(() => this.change(change));
  }

  dispatch(event: string, payload: unknown): void {
    this.call('evt', event, [payload]);
  }

  /** Runs something that only reads, with this client as the author. */
  read<T>(work: () => T): T {
    if (isObserving()) this.memberAtom.reportObserved();
    return execute(newRun(this.member ?? AdminObserverId, 'read', { reads: true }), work);
  }

  /** Throws only at a gap. An action that fails is skipped, the same way on every client. */
  appendActionFrames(frames: readonly BoardFrame[]): void {
    this.change(() => this.append(frames, true));
    for (const event of this.fired.splice(0)) this.callbacks.onEventFire?.(event);
  }

  /** The confirmed state, without the own actions on top. */
  capture(): Capture {
    return batch(() => {
      this.rollBack();
      const captured = capture(this.trigger);
      this.runAgain();
      return captured;
    });
  }

  /** The model is one scope, which comes whole with each connection: only a new one can bring more of it. */
  appendScopeSlices(slices: readonly Json[]): void {
    if (slices.length) throw new Error('the model has no scopes that come apart');
  }

  setAllocatedUser(member: number): void {
    this.setMember(member);
  }

  removeAllocatedUser(): void {
    this.setMember(null);
  }

  /** The values stay readable and the queue stays whole until the next image takes over. */
  destroy(): void {
    if (this.phase === ImagePhase.Destroyed) return;
    this.phase = ImagePhase.Destroyed;
    this.callbacks.onPhaseChanged?.(this.phase);
  }

  private setMember(member: number | null): void {
    if (this.member === member) return;
    this.member = member;
    this.memberAtom.reportChanged();
  }

  private change<T>(work: () => T): T {
    const changes = countOfChanges();
    const length = this.queue.length;
    try {
      return batch(work);
    } finally {
      if (this.queue.length !== length) this.callbacks.onIllusionQueueLengthChanged?.(this.queue.length);
      if (countOfChanges() !== changes) this.callbacks.onModified?.();
    }
  }

  /** The queue leaves the old image first: walking its objects would else run it again. */
  private takeOver(old: Image): void {
    old.rollBack();
    const queue = old.queue;
    old.queue = [];
    const objects = [...reachable(old.trigger), ...queue.flatMap((action) => action.run.made)];
    this.carried = new Map(objects.map((object) => [object.identifier, object]));
    this.heard = old.frameId;
    if (old.session !== this.session) return;
    this.count = old.count;
    this.queue = queue;
  }

  private load(snapshot: SnapshotFrame['snap']): void {
    if (snapshot) {
      this.trigger = loadSnapshot(snapshot.d as unknown as SnapshotRow[], this.carried);
      this.frameId = snapshot.f;
      this.timestamp = snapshot.ts;
    } else {
      const { root: Root } = this.library;
      this.trigger = execute(newRun(AdminObserverId, '0.0', { carried: this.carried }), () => new Root());
    }
    attach(this.trigger, this);
  }

  /** `applied`: the effects of the queue are in the state. */
  private append(frames: readonly BoardFrame[], applied: boolean): void {
    try {
      for (const frame of frames) {
        if (frame.f !== this.frameId + 1) throw new Error(`frame ${frame.f} after ${this.frameId}`);
        const own = this.ownActionOf(frame);
        if (own && applied && frame.k !== 'void') this.confirm(frame, own);
        else {
          if (applied) this.rollBack();
          applied = false;
          if (own) this.queue.shift();
          if (frame.k !== 'void') this.apply(frame, own);
        }
        this.frameId = frame.f;
        this.timestamp = frame.ts;
      }
    } finally {
      if (!applied) this.runAgain();
    }
  }

  private ownActionOf(frame: BoardFrame): GeneratedAction | null {
    const [head] = this.queue;
    return head && frame.s === this.session && 'c' in frame && frame.c === head.c ? head : null;
  }

  /** Nothing came between: what stands is what everybody gets. */
  private confirm(frame: BoardFrame, own: GeneratedAction): void {
    this.queue.shift();
    if (own.failure) this.callbacks.onCatchErrorWhenAppendFrame?.(frame, own.failure);
    this.fire(frame, own);
  }

  private apply(frame: EffectiveFrame, own: GeneratedAction | null): void {
    try {
      const action = own ?? this.actionOf(frame);
      this.fire(frame, action);
      execute(action.run, () => this.perform(action));
    } catch (error) {
      this.callbacks.onCatchErrorWhenAppendFrame?.(frame, asError(error));
    }
  }

  private actionOf(frame: EffectiveFrame): Action {
    const run = (user?: Run['user']) => newRun(frame.a, scopeOf(frame), { carried: this.carried, user });
    switch (frame.k) {
      case 'enter':
        return { kind: 'system', name: 'Enter', args: [frame.device], run: run(frame.user) };
      case 'leave':
        return { kind: 'system', name: 'Leave', args: [], run: run() };
      case 'act':
        return { kind: 'act', name: frame.m, args: readArguments(frame.p), run: run() };
      case 'evt':
        return { kind: 'evt', name: frame.n, args: readArguments(frame.p), run: run() };
    }
  }

  private perform({ kind, name, args }: Action): unknown {
    if (kind !== 'act')
      return handleEvent(
        this.library,
        this.trigger,
        name,
        args[0],
        kind === 'system' ? EventScope.System : EventScope.Custom,
      );
    const operation = this.library.operations.get(name);
    if (!operation) throw new Error(`unknown operation "${name}"`);
    return operation.apply(this.trigger, args);
  }

  /** Listeners hear of an event once, when it has its place; re-runs are none of their business. */
  private fire(frame: BoardFrame, { kind, name, args }: Action): void {
    if (kind === 'evt' && frame.f > this.heard)
      this.fired.push({ event: name, payload: args[0], authorId: frame.a });
  }

  private rollBack(): void {
    for (const action of this.queue.toReversed()) undo(action.run.journal);
  }

  private runAgain(): void {
    for (const action of this.queue)
      try {
        execute(action.run, () => this.perform(action));
        action.failure = null;
      } catch (error) {
        action.failure = asError(error);
      }
  }
}
