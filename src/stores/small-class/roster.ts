import { computed, makeObservable } from 'mobx';
import { EduRoleType, EduRoleTypeEnum, EduVideoSourceType } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { RoomStore } from '../room';
import type { RoomInfo } from '../root/params';
import type { StreamInfo } from '../scene/stream-info';
import { HandsUp } from './hands-up-lists';

/** One row of the roster. */
export interface RosterUserInfo {
  name: string;
  uid: string;
  onlineState: true;
  onPodium: boolean;
  micDevice: boolean;
  cameraDevice: boolean;
  cameraEnabled: boolean;
  micEnabled: boolean;
  whiteboardGranted: boolean;
  canCoVideo?: boolean;
  canGrantBoard: boolean;
  stars: number;
  /** The local user may not use the row's controls. */
  disabled: boolean;
}

/** What rows depend on besides their users and cameras. */
interface Look {
  viewer: RoomInfo;
  podium: ReadonlySet<string>;
  /** Who may write on the board. */
  granted: ReadonlySet<string>;
  stars: ReadonlyMap<string, number>;
}

interface KnownRow {
  row: RosterUserInfo;
  camera?: EduStream;
  look: Look;
}

/** Whether a row made for another look would be the same now. */
const suits = ({ row, look: { viewer } }: KnownRow, look: Look): boolean =>
  viewer === look.viewer &&
  row.onPodium === look.podium.has(row.uid) &&
  row.whiteboardGranted === look.granted.has(row.uid) &&
  row.stars === (look.stars.get(row.uid) ?? 0);

/** The roster's rows and the tiles of the podium. */
export abstract class SmallClassRoster extends HandsUp {
  /** A record is replaced when its user changes, and the row goes with it. */
  private readonly knownRows = new WeakMap<EduUser, KnownRow>();

  constructor(roomStore: RoomStore) {
    super(roomStore);
    makeObservable<this, 'cameraStreams' | 'look'>(this, {
      look: computed,
      cameraStreams: computed,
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
    if (listed) return this.transformRosterUserInfo(listed, this.localRole, this.cameraStreams.get(userUuid));
    const { cameraEduStream } = this.sceneStore;
    const stream = cameraEduStream && this.sceneStore.asSent(cameraEduStream);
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
    const { sceneStore } = this;
    const others = this.acceptedIds
      .filter((userUuid) => userUuid !== this.localUuid)
      .map((userUuid) => sceneStore.tileOf({ userUuid, userName: this.nameOf(userUuid) }, 'student'));
    const isOwnShown = this.localRole === EduRoleTypeEnum.student && sceneStore.cameraEduStream;
    const tiles = isOwnShown ? [sceneStore.ownTile, ...others] : others;
    return tiles.map((tile) => ({ ...tile, stars: this.starsOf(tile.userUuid) }));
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
    if (isHostRole(role)) return false;
    return role !== EduRoleTypeEnum.student || userUuid !== this.localUuid || !this.isCoVideo;
  }

  /** The first one of each user. */
  private get cameraStreams(): Map<string, EduStream> {
    const cameras = this.sceneStore.sentStreams.filter(
      ({ videoSourceType }) => videoSourceType === EduVideoSourceType.camera,
    );
    return new Map(cameras.toReversed().map((stream) => [stream.userInfo.userUuid, stream]));
  }

  private get look(): Look {
    return {
      viewer: this.roomStore.roomInfo,
      podium: new Set(this.acceptedIds),
      granted: new Set(this.boardStore.grantUsers),
      stars: this.stars,
    };
  }

  private rowsOf(roles: EduRoleType[]): RosterUserInfo[] {
    const { localUuid, localRole, cameraStreams, look } = this;
    const others = this.studentInfoList
      .filter(({ role, userUuid }) => roles.includes(role) && userUuid !== localUuid)
      .map((user) => this.rowOf(user, cameraStreams.get(user.userUuid), look));
    return localRole === EduRoleTypeEnum.student ? [this.localUserRosterInfo, ...others] : others;
  }

  /** Most messages change one person of hundreds: only that row is made again. */
  private rowOf(user: EduUser, camera: EduStream | undefined, look: Look): RosterUserInfo {
    const known = this.knownRows.get(user);
    if (known && known.camera === camera && (known.look === look || suits(known, look))) {
      known.look = look;
      return known.row;
    }
    const row = this.transformRosterUserInfo(user, this.localRole, camera);
    this.knownRows.set(user, { row, camera, look });
    return row;
  }

  /** A uuid may be "constructor". */
  private nameOf(userUuid: string): string {
    const { studentsMap } = this;
    return (Object.hasOwn(studentsMap, userUuid) && studentsMap[userUuid]?.name) || '';
  }

  private starsOf(userUuid: string): number {
    return this.stars.get(userUuid) ?? 0;
  }
}
