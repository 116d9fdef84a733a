import { afterEach, expect, test, vi } from 'vitest';
import { EduVideoSourceType } from '../../session-core';
import { MediaService } from '../../session-core/media/media-service';
import { type Attendant, backToReality, seedsWith, SimulatedClass } from '../testing/simulated/class';
import { pass } from '../testing/simulated/clock';
import { Computer } from '../testing/simulated/computer';
import { MediaChannel, type SimulatedClient } from '../testing/simulated/media-channel';

afterEach(backToReality);

const DEVICES = ['video', 'audio'] as const;
const BUSY = [
  'openingTeacherCamera',
  'closingTeacherCamera',
  'loadingTeacherMicrophone',
  'openingStudentCamera',
  'closingStudentCamera',
  'loadingStudentMicrophone',
] as const;

/** A class whose people have real media services. Their devices come and go, and so do their lines. */
class MediaClass extends SimulatedClass {
  private readonly channel = new MediaChannel(this.random);
  private readonly computers = new Map<Attendant, Computer>();
  override createMediaService: SimulatedClass['createMediaService'] = (person) => (config) => {
    const computer = new Computer(this.channel, person.line!);
    this.computers.set(person, computer);
    return new MediaService({ ...config, orvanaSdk: computer.factory });
  };

  override step(): void {
    const person = this.pick(this.people);
    if (!person.isIn || this.chance(0.5)) return super.step();
    const { uuid } = person;
    const [computer, device] = [this.computers.get(person)!, this.pick([...DEVICES])];
    const steps = [
      () => person.do(({ scene }) => scene.muteVideo(uuid)),
      () => person.do(({ scene }) => scene.unmuteVideo(uuid)),
      () => person.do(({ scene }) => scene.muteAudio(uuid)),
      () => person.do(({ scene }) => scene.unmuteAudio(uuid)),
      () => person.do(() => computer.unplug(device)),
      () => person.do(() => computer.plug(device)),
      ...(person === this.teacher ? [() => person.do(({ scene }) => scene.startOrStopSharing())] : []),
    ];
    void this.pick(steps)();
  }

  protected override mend(): void {
    super.mend();
    for (const person of this.present)
      for (const device of DEVICES) void person.do(() => this.computers.get(person)!.plug(device));
  }

  viewOf(person: Attendant) {
    const { scene } = person.member!;
    const { remoteUsersRenderer, sdkWrapper } = scene.mediaService;
    const { remoteUsers } = sdkWrapper.client as SimulatedClient;
    const shown = new Set(remoteUsersRenderer.map(({ videoTrack }) => videoTrack));
    return {
      sees: remoteUsers.filter(({ videoTrack }) => videoTrack && shown.has(videoTrack)).map(({ uid }) => uid),
      hears: remoteUsers.filter(({ audioTrack }) => audioTrack?.isPlaying).map(({ uid }) => uid),
      captures: this.computers.get(person)!.captured,
      waitsFor: BUSY.filter((flag) => scene[flag]),
    };
  }

  /** The same as the services have it. A screen is sent without sound. */
  truthFor({ uuid }: Attendant): ReturnType<MediaClass['viewOf']> {
    const streams = [...this.room.members.values()].flatMap((member) =>
      [...member.streams.values()].flatMap((stream) => {
        const isScreen = stream.videoSourceType === EduVideoSourceType.screen;
        const sound = stream.audioState && !isScreen;
        const sends = DEVICES.filter((device) => (device === 'video' ? stream.videoState : sound));
        return stream.state
          ? [{ isOwn: member.userUuid === uuid, uid: Number(stream.streamUuid), sends }]
          : [];
      }),
    );
    const from = (device: (typeof DEVICES)[number]) =>
      streams.filter(({ isOwn, sends }) => !isOwn && sends.includes(device)).map(({ uid }) => uid);
    const captures = streams.flatMap(({ isOwn, sends }) => (isOwn ? sends : []));
    return { sees: from('video'), hears: from('audio'), captures, waitsFor: [] };
  }
}

const SEEDS = seedsWith(
  [2064, 'a screen that was stopped while the channel took it up'],
  [3036, 'a switch of an earlier visit that came late'],
  [5105, 'a camera that opened once more after its click had failed'],
);

test.each(SEEDS)(
  'seed %i (%s): all see and hear exactly those who send, and no other device is on',
  async (seed) => {
    const lesson = new MediaClass(seed);
    await lesson.run();

    const { present } = lesson;
    const named = (look: (person: Attendant) => ReturnType<MediaClass['viewOf']>) =>
      present.map((person) => {
        const { sees, hears, captures, waitsFor } = look(person);
        const sorted = [sees, hears, captures].map((list) => list.map(String).toSorted());
        return [person.name, ...sorted, waitsFor];
      });
    expect(named((person) => lesson.viewOf(person))).toEqual(named((person) => lesson.truthFor(person)));
    await Promise.all([lesson.end(), pass(60_000)]);
    expect(vi.getTimerCount()).toBe(0);
  },
);
