import { computed, makeObservable } from 'mobx';
import { EduRoleType, EduRoleTypeEnum } from '../../session-core';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { RosterUserInfo, StreamInfo } from '../contract';
import type { RoomStore } from '../room';
import { HandsUp } from './hands-up';
import { type Look, Seats } from './seats';

/** The roster's rows and the tiles of the podium. */
export abstract class SmallClassRoster extends HandsUp {
  private readonly seats = new Seats();

  constructor(roomStore: RoomStore) {
    super(roomStore);
    makeObservable<this, 'look'>(this, {
      look: computed,
      rosterUserList: computed,
      bigClassUserList: computed,
      localUserRosterInfo: computed,
      studentStreams: computed,
    });
  }

  get rosterUserList(): RosterUserInfo[] {
    return this.rowsOf([EduRoleType.audience]);
  }

  get bigClassUserList(): RosterUserInfo[] {
    return this.rowsOf([EduRoleType.audience, EduRoleType.student]);
  }

  /** Right after the join the local user may not be listed yet. */
  get localUserRosterInfo(): RosterUserInfo {
    const { userUuid, userName } = this.roomStore.roomInfo;
    const listed = this.sceneStore.userList.find((user) => user.userUuid === userUuid);
    if (listed) return this.rowOf(listed);
    const stream = this.sceneStore.cameraEduStream;
    return {
      uid: userUuid,
      name: userName,
      onPodium: this.acceptedUserList.some((user) => user.userUuid === userUuid),
      onlineState: true,
      micDevice: false,
      cameraDevice: false,
      cameraEnabled: Boolean(stream?.hasVideo),
      micEnabled: Boolean(stream?.hasAudio),
      whiteboardGranted: false,
      canGrantBoard: this.isHost,
      stars: 0,
      disabled: false,
    };
  }

  /** The podium: the local student first, then the others in the order they came up. */
  get studentStreams(): StreamInfo[] {
    const others = this.acceptedIds.filter((userUuid) => userUuid !== this.localUuid);
    const own = this.localRole === EduRoleTypeEnum.student && this.sceneStore.cameraEduStream;
    return [...(own ? [this.ownTile(own)] : []), ...others.map((userUuid) => this.tileOf(userUuid))];
  }

  transformRosterUserInfo(user: EduUser, role: EduRoleTypeEnum, stream?: EduStream): RosterUserInfo {
    const { userUuid: uid, userName: name, userProperties } = user;
    return {
      name,
      uid,
      onlineState: true,
      onPodium: this.acceptedIds.includes(uid),
      micDevice: Boolean(userProperties?.microphone),
      cameraDevice: Boolean(userProperties?.camera),
      cameraEnabled: Boolean(stream?.hasVideo),
      micEnabled: Boolean(stream?.hasAudio),
      whiteboardGranted: this.boardStore.checkUserPermission(uid),
      canCoVideo: this.isHost,
      canGrantBoard: this.isHost,
      stars: this.starsOf(uid),
      disabled: this.checkDisable(user, role),
    };
  }

  /** Students may only use their own row, and only on the podium. */
  checkDisable({ userUuid }: Pick<EduUser, 'userUuid'>, role: EduRoleTypeEnum): boolean {
    if (role === EduRoleTypeEnum.teacher || role === EduRoleTypeEnum.assistant) return false;
    return role !== EduRoleTypeEnum.student || userUuid !== this.localUuid || !this.isCoVideo;
  }

  private get look(): Look {
    return {
      viewer: this.roomStore.roomInfo,
      podium: new Set(this.acceptedIds),
      granted: new Set(this.boardStore.grantUsers),
      stars: this.stars,
    };
  }

  private rowOf(user: EduUser): RosterUserInfo {
    return this.transformRosterUserInfo(user, this.localRole, this.sceneStore.getStreamBy(user.userUuid));
  }

  private rowsOf(roles: EduRoleType[]): RosterUserInfo[] {
    const { localUuid, localRole } = this;
    const others = this.seats
      .follow(this.studentInfoList, this.sceneStore.streamList, this.look)
      .filter(({ user }) => roles.includes(user.role) && user.userUuid !== localUuid)
      .map((seat) => (seat.row ??= this.rowOf(seat.user)));
    return localRole === EduRoleTypeEnum.student ? [this.localUserRosterInfo, ...others] : others;
  }

  private starsOf(userUuid: string): number {
    return this.stars.get(userUuid) ?? 0;
  }

  private ownTile({ streamUuid, hasVideo, hasAudio }: EduStream): StreamInfo {
    const { userUuid, userName } = this.roomStore.roomInfo;
    const { cameraRenderer, localVolume } = this.sceneStore;
    const { holderState, text } = this.sceneStore.getLocalPlaceHolderProps();
    return {
      local: true,
      account: userName,
      userUuid,
      streamUuid,
      video: Boolean(hasVideo),
      audio: Boolean(hasAudio),
      renderer: cameraRenderer,
      hideControl: false,
      holderState,
      placeHolderText: text,
      stars: this.starsOf(userUuid),
      whiteboardGranted: this.boardStore.checkUserPermission(userUuid),
      micVolume: localVolume,
    };
  }

  private tileOf(userUuid: string): StreamInfo {
    const { streamList, remoteUsersRenderer } = this.sceneStore;
    const stream = streamList.find(({ userInfo }) => userInfo.userUuid === userUuid);
    const uid = stream ? Number(stream.streamUuid) : -1;
    const { holderState, text } = this.sceneStore.getRemotePlaceHolderProps(userUuid, 'student');
    return {
      local: false,
      account: this.studentsMap.get(userUuid)?.name ?? '',
      userUuid,
      streamUuid: stream?.streamUuid ?? '',
      video: Boolean(stream?.hasVideo),
      audio: Boolean(stream?.hasAudio),
      renderer: remoteUsersRenderer.find((renderer) => renderer.uid === uid),
      hideControl: !this.isHost,
      holderState,
      placeHolderText: text,
      micVolume: this.sceneStore.getFixAudioVolume(uid),
      stars: this.starsOf(userUuid),
      whiteboardGranted: this.boardStore.checkUserPermission(userUuid),
    };
  }
}
