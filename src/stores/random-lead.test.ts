import { afterEach, expect, test, vi } from 'vitest';
import { eduSDKApi } from '../services/edu-sdk-api';
import { Role } from '../wire/rest';
import type { PrivateSpeech } from '../wire/room';
import { Attendant, backToReality, seedsWith } from './testing/simulated/class';
import { pass } from './testing/simulated/clock';
import { MediaClass } from './testing/simulated/media-class';
import type { Member } from './testing/member';
import type { AppPlugin } from './ui/app-plugin';

afterEach(backToReality);

const ROOM = 'math4';
const APP = 'vote';

/** A class that two people lead. They bring an app, talk in private, and put students out. */
class LedClass extends MediaClass {
  private readonly eve = new Attendant(this, 'eve', Role.assistant);
  /** What the app was told last, on the pages that have it open. */
  private readonly heard = new Map<Member, unknown>();
  private votes = 0;

  override get people(): Attendant[] {
    return [...super.people, this.eve];
  }

  override step(): void {
    const leader = this.pick([this.teacher, this.eve]);
    if (!leader.isIn || this.chance(0.6)) return super.step();
    const { uuid } = this.pick(this.students);
    const { privateSpeeches } = this.room;
    const steps = [
      () => this.pick(this.present).do((member) => member.store.uiStore.addAppPlugin(this.openApp(member))),
      () => leader.do(() => eduSDKApi.updateExtAppProperties(ROOM, APP, { votes: ++this.votes }, {})),
      () => leader.do(({ room }) => room.kickOutOnce(uuid, ROOM)),
      () => leader.do(({ small }) => small.teacherRejectHandsUp(uuid)),
      () => leader.do(({ small }) => small.teacherAcceptHandsUp(uuid)),
      () => leader.do(({ scene }) => scene.unmuteVideo(uuid)),
      () => leader.do(({ scene }) => scene.revokeAllCoVideo()),
      () => privateSpeeches.size || leader.do(() => eduSDKApi.startPrivateChat(ROOM, uuid)),
      () => leader.do(() => eduSDKApi.stopPrivateChat(ROOM, uuid)),
    ];
    void this.pick(steps)();
  }

  /** Whoever was put out and hasn't heard of it learns that from his next cut. */
  override async run(): Promise<void> {
    await super.run();
    for (const { uuid, line } of this.present) if (!this.room.members.get(uuid)?.present) line!.cut(20_000);
    await pass(60_000);
  }

  viewOf(person: Attendant) {
    const { member } = person;
    const { room, scene, small } = member!;
    const app = room.pluginRoomProperties({ appIdentifier: APP });
    return {
      ...this.mediaOf(person),
      people: scene.userList.map(({ userName }) => userName),
      tiles: small.studentStreams
        .map(({ userUuid, video, audio }) => [userUuid, video, audio].join())
        .toSorted(),
      isInPrivate: small.inPrivateConversation,
      app,
      heard: this.heard.has(member!) ? this.heard.get(member!) : app,
    };
  }

  truthFor(person: Attendant): ReturnType<LedClass['viewOf']> {
    const { room, speech } = this;
    const app = room.extensionApps.get(APP);
    const tileOf = (uuid: string) => {
      const stream = this.liveStreams.find(({ owner }) => owner === uuid)?.stream;
      return [uuid, Boolean(stream?.videoState), Boolean(stream?.audioState)].join();
    };
    return {
      ...this.trueMediaFor(person),
      people: room.snapshot().snapshot.users.flatMap(({ state, userName }) => (state ? [userName] : [])),
      tiles: room.podium.map(tileOf).toSorted(),
      isInPrivate: Boolean(speech && isIn(speech, person.uuid)),
      app,
      heard: app,
    };
  }

  /** Those who talk in private hear each other and nobody else. */
  protected override mayReceive(listener: string, uuid: string): boolean {
    const { speech } = this;
    return !speech || isIn(speech, listener) === speech.streams.some(({ streamUuid }) => streamUuid === uuid);
  }

  private get speech(): PrivateSpeech | undefined {
    return Object.values(this.room.properties().streamGroups).find((speech) => speech !== 'deleted');
  }

  private openApp(member: Member): AppPlugin {
    this.heard.set(member, member.room.pluginRoomProperties({ appIdentifier: APP }));
    return {
      appIdentifier: APP,
      appName: 'Vote',
      width: 1,
      height: 1,
      extAppDidLoad() {},
      extAppWillUnload() {},
      extAppRoomPropertiesDidUpdate: (properties) => void this.heard.set(member, properties),
    };
  }
}

const isIn = ({ users }: PrivateSpeech, uuid: string): boolean =>
  users.some(({ userUuid }) => userUuid === uuid);

test.each(seedsWith())(
  'seed %i (%s): whoever is in a class that two lead has what the others have',
  async (seed) => {
    const lesson = new LedClass(seed);
    await lesson.run();

    const named = (look: (person: Attendant) => ReturnType<LedClass['viewOf']>) =>
      Object.fromEntries(lesson.present.map((person) => [person.uuid, look(person)]));
    expect(named((person) => lesson.viewOf(person))).toEqual(named((person) => lesson.truthFor(person)));
    expect(lesson.present.map(({ uuid }) => uuid).toSorted()).toEqual(
      lesson.room
        .present()
        .map(({ userUuid }) => userUuid)
        .toSorted(),
    );
    await Promise.all([lesson.end(), pass(60_000)]);
    expect(vi.getTimerCount()).toBe(0);
  },
);
