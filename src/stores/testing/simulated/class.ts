import { vi } from 'vitest';
import { BizLogger } from '../../../services/biz-logger';
import { EduLogger } from '../../../session-core';
import { randomFrom } from '../../../base/testing/random';
import type { MediaService, MediaServiceConfig } from '../../../session-core/media/media-service';
import { Role } from '../../../wire/rest';
import { RoomCommand } from '../../../wire/room';
import { BoardStore } from '../../board';
import { Member } from '../member';
import { inPage, pass, stopTime } from './clock';
import { type Fates, GOOD, Line, PageSocket, WEATHER } from './line';
import { ClassroomServices } from './services';

const ROOM = 'math4';

/** Somebody of the class at his computer, with the page open or not. */
export class Attendant {
  line?: Line;
  member?: Member;
  isEntering = false;
  private lines = 0;

  constructor(
    private readonly lesson: SimulatedClass,
    readonly name: string,
    readonly role: Role,
  ) {}

  get uuid(): string {
    return `${this.name}${this.role}`;
  }

  /** In the class, as far as his page knows. */
  get isIn(): boolean {
    return Boolean(this.member?.room.joined);
  }

  /** Opens the page and enters. Whether that succeeds is told by the page. */
  async open(tokenSeconds?: number): Promise<void> {
    const { services, random, fates, stage } = this.lesson;
    const rtmToken = this.newToken(tokenSeconds);
    const headers = { 'x-orvana-uid': this.uuid, 'x-orvana-token': rtmToken };
    const line = new Line({ services, random, headers, stage });
    line.fates = fates;
    this.line = line;
    this.isEntering = true;
    await this.do(async () => {
      const createMediaService = this.lesson.createMediaService?.(this);
      const member = Member.offline(this.name, { role: this.role, config: { rtmToken }, createMediaService });
      this.member = member;
      // So that each line counts as unread.
      member.store.uiStore.toggleChatMinimize();
      await member.room.join();
      void this.lookBack(member);
    });
    if (this.line === line) this.isEntering = false;
  }

  /** His host page brings a newer token. */
  renewToken(tokenSeconds?: number): Promise<void> {
    const rtmToken = this.newToken(tokenSeconds);
    this.line!.options.headers['x-orvana-token'] = rtmToken;
    return this.do(({ store }) => store.renewToken(rtmToken));
  }

  /** In his page. What fails there is told to him, and to nobody else. */
  async do(action: (member: Member) => unknown): Promise<void> {
    const { member } = this;
    await inPage(this.line, async () => {
      try {
        await action(member!);
      } catch {
        // Told by the page.
      }
    });
  }

  say(): Promise<void> {
    const text = `${this.name} ${++this.lines}`;
    return this.do(({ room }) => room.say(text));
  }

  private newToken(seconds?: number): string {
    return this.lesson.services.host.tokens.sign('rtm', { user: this.uuid }, seconds);
  }

  /** Scrolls up to the beginning of the chat, as often as it takes. */
  private async lookBack({ room }: Member): Promise<void> {
    for (let nextId: number | string | undefined = ''; nextId !== undefined && room.joined;) {
      const page = await room.getHistoryChatMessage({ nextId, sort: 0 });
      if (page) nextId = page.nextId;
      else await new Promise((resolve) => setTimeout(resolve, 3000));
    }
  }

  async leave(): Promise<void> {
    const { member } = this;
    this.member = undefined;
    await inPage(this.line, () => member?.store.destroy());
  }

  /** The tab is closed without a word. */
  vanish(): void {
    this.line?.vanish();
    this.member = undefined;
  }
}

/**
 * The seeds of a random test: those that failed once, with what they showed, and some that are the same in each run.
 * SEED begins the others elsewhere, and COUNT runs as many as one likes.
 */
export function seedsWith(...known: [seed: number, lesson: string][]): [seed: number, lesson: string][] {
  const first = Number(process.env.SEED ?? 100);
  const others = Array.from({ length: Number(process.env.COUNT ?? 5) }, (_, i) => first + i);
  return [...known, ...others.map((seed): [number, string] => [seed, 'any'])];
}

/** For after each test. */
export function backToReality(): void {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
}

/** A class of the real stores and services. The lines between them are as bad as chance has it. */
export class SimulatedClass {
  readonly random: () => number;
  readonly services: ClassroomServices;
  readonly teacher: Attendant;
  readonly students: Attendant[];
  fates: Fates = GOOD;
  private isMended = false;
  /** For the pages that are opened from then on. */
  stage?: Line['options']['stage'];
  /** The same; without it their devices are scripted. */
  createMediaService?: (person: Attendant) => (config: MediaServiceConfig) => MediaService;

  constructor(seed: number) {
    EduLogger.setLogLevel('None');
    BizLogger.setLogLevel(false);
    stopTime();
    this.services = new ClassroomServices();
    this.random = randomFrom(seed);
    vi.stubGlobal('fetch', (url: string, init: RequestInit) => Line.current.fetch(url, init));
    vi.stubGlobal('WebSocket', PageSocket);
    vi.spyOn(Math, 'random').mockImplementation(this.random);
    vi.spyOn(BoardStore.prototype, 'init').mockResolvedValue();
    this.teacher = new Attendant(this, 'tom', Role.teacher);
    this.students = ['amy', 'ben', 'cat'].map((name) => new Attendant(this, name, Role.student));
  }

  get people(): Attendant[] {
    return [this.teacher, ...this.students];
  }

  get present(): Attendant[] {
    return this.people.filter(({ isIn }) => isIn);
  }

  /** As the services have it. */
  get room() {
    return this.services.room(ROOM);
  }

  setFates(fates: Fates): void {
    this.fates = fates;
    for (const { line } of this.people) if (line) line.fates = fates;
  }

  /** Something happens in the class, or to a line. */
  step(): void {
    if (this.chance(0.1)) return this.setFates(this.pick(WEATHER));
    const person = this.pick(this.people);
    if (person.isEntering) return;
    if (!person.isIn) return void person.open(this.chance(0.3) ? 30 + this.random() * 120 : undefined);
    const steps = [
      ...Array.from({ length: 4 }, () => () => person.say()),
      ...Array.from({ length: 2 }, () => () => person.line!.cut(this.random() * 40_000)),
      () => this.cutTwice(person.line!),
      () => person.line!.sleep(this.random() * 90_000),
      () => person.renewToken(),
      () => person.leave(),
      () => person.vanish(),
      () => this.reload(person),
      ...(person === this.teacher ? this.lead(person) : this.takePart(person)),
    ];
    this.pick(steps)();
  }

  /** Forty deeds in any weather, and then the time that all need to come together again. */
  async run(): Promise<void> {
    for (const person of this.people) void person.open();
    await pass(3000);
    for (let i = 0; i < 40; i++) {
      this.step();
      await pass(this.random() ** 3 * 20_000);
    }
    this.mend();
    await pass(60_000);
    // A message that is lost last leaves no gap to notice.
    this.room.announce(RoomCommand.custom, {});
    await pass(60_000);
  }

  /** The lines and the services behave from here on. */
  protected mend(): void {
    this.isMended = true;
    this.setFates(GOOD);
    for (const person of this.people) {
      person.line?.mend();
      if (person.isIn) void person.renewToken();
    }
  }

  /** Everybody leaves, and the services stop. */
  async end(): Promise<void> {
    await Promise.all(this.people.map((person) => person.leave()));
    await this.services.close();
  }

  /** He is hardly back when his line is away again. */
  private cutTwice(line: Line): void {
    const first = 20_000 + this.random() * 40_000;
    line.cut(first);
    const again = () => this.isMended || line.cut(this.random() * 60_000);
    setTimeout(again, first + this.random() ** 3 * 10_000);
  }

  /** As people do when nothing moves. */
  private reload(person: Attendant): void {
    person.vanish();
    void person.open();
    person.line!.cut(this.random() * 20_000);
  }

  private lead(teacher: Attendant): (() => unknown)[] {
    const { uuid } = this.pick(this.students);
    return [
      () => teacher.do(({ small }) => small.teacherAcceptHandsUp(uuid)),
      () => teacher.do(({ small }) => small.revokeCoVideo(uuid)),
      () => teacher.do(({ small }) => small.sendReward(uuid)),
      () => teacher.do(({ scene }) => (this.chance(0.5) ? scene.muteAudio(uuid) : scene.unmuteAudio(uuid))),
      () => teacher.do(({ scene }) => (this.chance(0.5) ? scene.muteChat() : scene.unmuteChat())),
    ];
  }

  private takePart(student: Attendant): (() => unknown)[] {
    const { uuid } = student;
    return [
      () => student.do(({ small }) => small.studentHandsUp(this.teacher.uuid)),
      () => student.do(({ small }) => small.studentCancelHandsUp()),
      () => student.do(({ small }) => small.revokeCoVideo(uuid)),
      () => student.do(({ scene }) => (this.chance(0.5) ? scene.muteVideo(uuid) : scene.unmuteVideo(uuid))),
    ];
  }

  protected chance(share: number): boolean {
    return this.random() < share;
  }

  protected pick<T>(list: T[]): T {
    return list[Math.floor(this.random() * list.length)]!;
  }
}
