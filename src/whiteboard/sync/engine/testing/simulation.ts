/*
 * Plays a random lesson of several clients against one in-memory sequencer and fails if their
 * boards differ at the end. A queue of tasks stands for the clock, and one seeded generator makes
 * the decisions. Messages travel through a `Line`, which delays them; a client turns welcomes into
 * images and frames into played batches, while its own actions go back up. Now and then a step
 * disturbs a client instead of running an operation. The log, the boards and the observers are
 * checked after the clock has run on for long enough to settle everything.
 */
import { randomFrom } from '../../../../base/testing/random';
import type { BoardClientMessage, BoardFrame, BoardServiceMessage } from '../../../../wire/board';
import { Image, ImagePhase } from '../model-image';
import type { Library } from '../library';
import { writeSnapshot } from '../snapshot';
import { MemorySequencer } from './sequencer';

/** A class on bad lines, in simulated time: the same seed gives the same lesson. */

export class Random {
  /** From 0 to below 1. */
  readonly next: () => number;

  constructor(seed: number) {
    this.next = randomFrom(seed);
  }
  below(n: number): number {
    return Math.floor(this.next() * n);
  }
  chance(share: number): boolean {
    return this.next() < share;
  }
  pick<T>(list: readonly T[]): T {
    return list[this.below(list.length)]!;
  }
}

class Clock {
  now = 0;
  private readonly tasks: { at: number; run: () => void }[] = [];

  /**
   * Goes before the first task that is due later, so tasks of the same moment run in the order
   * they were added; `Line` relies on this to keep its messages in order.
   */
  after(ms: number, run: () => void): void {
    const at = this.now + ms;
    const later = this.tasks.findIndex((task) => task.at > at);
    this.tasks.splice(later < 0 ? this.tasks.length : later, 0, { at, run });
  }

  /**
   * A task may add others, and those due by `end` run in this same call.
   */
  runUntil(end: number): void {
    while (this.tasks.length && this.tasks[0]!.at <= end) {
      const { at, run } = this.tasks.shift()!;
      this.now = at;
      run();
    }
    this.now = Math.max(this.now, end);
  }
}

type Welcome = Extract<BoardServiceMessage, { t: 'welcome' }>;

/** Both directions of one socket: late, in order, and lost whole when it is cut. */
class Line {
  alive = true;
  private readonly arrival = { up: 0, down: 0 };

  constructor(
    private readonly clock: Clock,
    private readonly random: Random,
  ) {}

  carry(direction: 'up' | 'down', deliver: () => void): void {
    // Not earlier than the message before it: one sent at 1000 may arrive at 1300, and one sent at
    // 1005 that would take 10 ms is held until 1300 too.
    const at = Math.max(this.arrival[direction], this.clock.now + 10 + this.random.below(300));
    this.arrival[direction] = at;
    this.clock.after(at - this.clock.now, () => {
      // Tested on arrival, so a cut also loses what is already on its way.
      if (this.alive) deliver();
    });
  }
}

/**
 * One member through several connections. `image` and `session` survive a cut: the old image is
 * handed to its successor, and the session's id lets the service take it over.
 */
class SimulatedClient<Root> {
  image: Image | null = null;
  /** Own actions as "session/number". */
  readonly sent: string[] = [];
  private line: Line | null = null;
  private session: string | null = null;
  private wantsToWrite = true;
  /** Number of the last request to write: only its answer counts. */
  private request = 0;
  private received: BoardFrame[] = [];
  private granted: { member: number; f: number } | null = null;

  constructor(
    private readonly name: string,
    private readonly library: Library,
    private readonly service: MemorySequencer,
    private readonly clock: Clock,
    private readonly random: Random,
  ) {}

  get root(): Root {
    return this.image!.trigger as Root;
  }

  get isConnected(): boolean {
    return this.line !== null;
  }

  connect(): void {
    const line = new Line(this.clock, this.random);
    this.line = line;
    line.carry('up', () => {
      // The service sends the welcome before `connect` returns, but the line takes at least 10 ms,
      // so `session` is set by the time it is received.
      this.session = this.service.connect(this.name, this.session, (message) =>
        line.carry('down', () => this.receive(message)),
      );
    });
  }

  cut(expires: boolean): void {
    if (!this.line) return;
    this.line.alive = false;
    this.line = null;
    this.received = [];
    this.granted = null;
    this.image?.destroy();
    if (!this.session) return;
    // This has to come before `expire`, which passes over a session that still has a `send`.
    this.service.lose(this.session);
    if (expires) this.service.expire(this.session);
  }

  setWritable(on: boolean): void {
    if (on === this.wantsToWrite) return;
    this.wantsToWrite = on;
    if (!on) this.image?.removeAllocatedUser();
    this.askForWriting();
  }

  sendSnapshot(): void {
    if (!this.image || !this.line) return;
    const text = [...writeSnapshot(this.image.capture())].join('');
    this.send({ t: 'snap', f: this.image.frameId, d: JSON.parse(text) });
  }

  private send(message: BoardClientMessage): void {
    const session = this.session!;
    this.line?.carry('up', () => this.service.receive(session, message));
  }

  private receive(message: BoardServiceMessage): void {
    if (message.t === 'welcome') this.welcome(message);
    if (message.t === 'written' && message.q === this.request && message.member !== null) {
      this.granted = { member: message.member, f: message.f };
      this.takeMember();
    }
    if (message.t !== 'f') return;
    // Frames wait for the next tick of the playout, several at a time.
    this.received.push(message);
    // Only the first frame of a batch sets a timer; those that come before it fires are played
    // along with it.
    if (this.received.length === 1) this.clock.after(this.random.below(60), () => this.play());
  }

  private play(): void {
    if (this.received.length) this.image!.appendActionFrames(this.received.splice(0));
    this.takeMember();
  }

  private takeMember(): void {
    // A grant with `f` 57 waits while the image stands at 55, until frames 56 and 57 have been
    // played; `play` tries again after each batch.
    if (!this.granted || !this.wantsToWrite || this.image!.frameId < this.granted.f) return;
    this.image!.setAllocatedUser(this.granted.member);
    this.granted = null;
  }

  private welcome(welcome: Welcome): void {
    const image = new Image({
      library: this.library,
      snapshotFrame: welcome,
      actionFrames: welcome.frames,
      originalImage: this.image ?? undefined,
      callbacks: {
        onGeneratedActionFrame: (action) => {
          this.sent.push(`${welcome.session}/${action.c}`);
          this.transmit(action);
        },
      },
    });
    this.image = image;
    for (const action of image.waiting) this.transmit(action);
    image.appendActionFrames([]);
    if (!this.wantsToWrite) image.removeAllocatedUser();
    this.askForWriting();
  }

  private transmit({ kind, c, name, text }: Image['waiting'][number]): void {
    const p = JSON.parse(text);
    this.send(kind === 'act' ? { t: 'act', c, m: name, p } : { t: 'evt', c, n: name, p });
  }

  private askForWriting(): void {
    // Before the welcome, the waiting actions come first: they count only while their member is there.
    if (!this.line || this.image?.phase !== ImagePhase.Working) return;
    // A grant that wasn't taken yet answers an older request and may no longer hold.
    this.granted = null;
    this.send({ t: 'write', q: ++this.request, on: this.wantsToWrite, device: 'desktop' });
  }
}

export interface Lesson<Root> {
  library: Library;
  /** Each does one thing that a member may do; errors of the model are part of the game. */
  operations: readonly ((root: Root, random: Random) => void)[];
  steps: number;
  /** Starts to observe a member's board; the result throws when its observers missed something. */
  watch?(root: Root): () => void;
}

const MEMBERS = 6;
const STEP_MS = 40;

/**
 * Rows carry identifiers and follow the order of discovery from the root, so equal text means more
 * than equal values.
 */
const textOf = (image: Image): string => [...writeSnapshot(image.capture())].join('');

/**
 * Of 100 calls about 40 send a snapshot, 18 set the wish to write, and the other 42 cut the line
 * if there is one. As a disconnected client isn't cut again, it has just one reconnection ahead.
 */
function disturb<Root>(client: SimulatedClient<Root>, clock: Clock, random: Random): void {
  if (random.chance(0.4)) return client.sendSnapshot();
  if (random.chance(0.3)) return client.setWritable(random.chance(0.6));
  if (!client.isConnected) return;
  client.cut(random.chance(0.3));
  clock.after(random.below(1500), () => client.connect());
}

function checkLog(frames: readonly BoardFrame[], clients: readonly SimulatedClient<unknown>[]): void {
  const confirmed = frames.flatMap((frame) => ('c' in frame ? [`${frame.s}/${frame.c}`] : []));
  const known = new Set(confirmed);
  if (known.size !== confirmed.length) throw new Error('an action was confirmed twice');
  for (const { image, sent } of clients) {
    if (image!.waiting.length) throw new Error('an action still waits');
    const session = sent.at(-1)?.split('/')[0];
    // Looks only at the session of the newest own action; a `leave` of that session, after a loss
    // or on giving up writing, excuses the gap.
    const lost = sent.find((key) => key.startsWith(`${session}/`) && !known.has(key));
    // Of an earlier session, actions may be lost; of the last one none.
    if (lost && frames.some((f) => f.s === session && f.k === 'leave') === false)
      throw new Error(`action ${lost} is missing`);
  }
}

/** Throws when any two members end with different boards. Gives the number of confirmed frames. */
export function simulate<Root>(seed: number, lesson: Lesson<Root>): number {
  // Clients, lines and steps draw from this one generator, so one draw more or less changes the
  // rest of the lesson for a seed.
  const random = new Random(seed);
  const clock = new Clock();
  const service = new MemorySequencer(() => clock.now);
  const join = (name: string) => {
    const client = new SimulatedClient<Root>(name, lesson.library, service, clock, random);
    client.connect();
    return client;
  };
  const clients = Array.from({ length: MEMBERS - 1 }, (_, i) => join(`u${i}`));
  // An image needs one trip up and one down, at most 618 ms together, so each client has its
  // `root` by now.
  clock.runUntil(2000);
  const checks = clients.slice(0, 2).flatMap(({ root }) => lesson.watch?.(root) ?? []);
  for (let step = 0; step < lesson.steps; step++) {
    // Until its welcome comes it has no image, and operations that would fall to it are skipped.
    if (step === Math.floor(lesson.steps / 2)) clients.push(join('late'));
    const client = random.pick(clients);
    if (random.chance(0.04)) disturb(client, clock, random);
    else if (client.image)
      try {
        random.pick(lesson.operations)(client.root, random);
      } catch {
        // Not writable now, or refused by the model: nothing has happened.
      }
    clock.runUntil(clock.now + random.below(STEP_MS));
  }
  clock.runUntil(clock.now + 60_000);
  // It takes no part in the lesson, so its board comes from the snapshot and the log alone.
  clients.push(join('last'));
  clock.runUntil(clock.now + 60_000);
  checkLog(service.frames, clients);
  const [first, ...others] = clients.map(({ image }) => textOf(image!));
  const different = others.findIndex((text) => text !== first);
  // `others` begins with the second client, so member 1 here is `u1`.
  if (different >= 0) throw new Error(`member ${different + 1} has another board`);
  for (const check of checks) check();
  return service.frames.length;
}
