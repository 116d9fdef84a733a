/*
 * Puts real media services on top of the simulated class, all joined by one `MediaChannel`. Random
 * steps mute, unmute, share a screen and pull or plug devices. `mediaOf` then reads from a
 * person's client and scene what he gets, and `trueMediaFor` works the same out from the streams
 * in the room. Both give the same shape with sorted lists, so they can be compared once `mend` has
 * run and things have settled.
 */
import { EduVideoSourceType } from '../../../session-core';
import { MediaService } from '../../../session-core/media/media-service';
import type { StreamRecord } from '../../../wire/room';
import { type Attendant, SimulatedClass } from './class';
import { Computer } from './computer';
import { MediaChannel, type SimulatedClient } from './media-channel';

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
export class MediaClass extends SimulatedClass {
  private readonly channel = new MediaChannel(this.random);
  private readonly computers = new Map<Attendant, Computer>();
  override createMediaService: SimulatedClass['createMediaService'] = (person) => (config) => {
    const computer = new Computer(this.channel, person.line!);
    // Kept so that steps can pull this person's devices; a later service of his replaces the
    // computer here.
    this.computers.set(person, computer);
    return new MediaService({ ...config, orvanaSdk: computer.factory });
  };

  override step(): void {
    const person = this.pick(this.people);
    // The lookup below takes for granted that the person has a computer, so those who aren't in
    // get a step of the plain class, as do about half of the rest.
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
    // Unplugged devices come back, since `trueMediaFor` derives `captures` from streams alone and
    // knows nothing of missing ones.
    for (const person of this.present)
      for (const device of DEVICES) void person.do(() => this.computers.get(person)!.plug(device));
  }

  /** What somebody sees and hears, and which devices of his are open. */
  mediaOf(person: Attendant) {
    const { scene } = person.member!;
    const { remoteUsersRenderer, sdkWrapper } = scene.mediaService;
    const { remoteUsers } = sdkWrapper.client as SimulatedClient;
    // A picture counts as seen only if its track has arrived and a renderer holds that very
    // object.
    const shown = new Set(remoteUsersRenderer.map(({ videoTrack }) => videoTrack));
    const uidsOf = (users: typeof remoteUsers) => users.map(({ uid }) => String(uid)).toSorted();
    return {
      sees: uidsOf(remoteUsers.filter(({ videoTrack }) => videoTrack && shown.has(videoTrack))),
      hears: uidsOf(remoteUsers.filter(({ audioTrack }) => audioTrack?.isPlaying)),
      captures: this.computers.get(person)!.captured.toSorted(),
      waitsFor: BUSY.filter((flag) => scene[flag]),
      isSharing: scene.sharing,
    };
  }

  /** The same as the services have it. A screen is sent without sound. */
  trueMediaFor({ uuid }: Attendant): ReturnType<MediaClass['mediaOf']> {
    const streams = this.liveStreams.map(({ owner, stream }) => {
      const sound = stream.audioState && !isScreen(stream);
      // With picture and sound on, a camera gives ['video', 'audio'] and a screen ['video']; if
      // both are one's own, `captures` becomes ['audio', 'video', 'video'].
      const sends = DEVICES.filter((device) => (device === 'video' ? stream.videoState : sound));
      return { isOwn: owner === uuid, uid: stream.streamUuid, sends };
    });
    const from = (device: (typeof DEVICES)[number]) =>
      streams
        .filter(({ isOwn, uid, sends }) => !isOwn && sends.includes(device) && this.mayReceive(uuid, uid))
        .map(({ uid }) => uid)
        .toSorted();
    // `waitsFor` is empty because nothing is pending in a settled class, and `isSharing` holds for
    // a screen of anybody, not just one's own.
    return {
      sees: from('video'),
      hears: from('audio'),
      captures: streams.flatMap(({ isOwn, sends }) => (isOwn ? sends : [])).toSorted(),
      waitsFor: [],
      isSharing: this.liveStreams.some(({ stream }) => isScreen(stream)),
    };
  }

  protected get liveStreams(): { owner: string; stream: StreamRecord }[] {
    return [...this.room.members.values()].flatMap(({ userUuid: owner, streams }) =>
      [...streams.values()].flatMap((stream) => (stream.state ? [{ owner, stream }] : [])),
    );
  }

  /**
   * Here everybody gets everything; a subclass that overrides this changes both `sees` and `hears`
   * of `trueMediaFor`.
   */
  protected mayReceive(_listener: string, _streamUuid: string): boolean {
    return true;
  }
}

const isScreen = ({ videoSourceType }: StreamRecord): boolean =>
  videoSourceType === EduVideoSourceType.screen;
