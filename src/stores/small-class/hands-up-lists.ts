/*
 * Turns the room's properties and the scene's user list into answers about raised hands and the
 * podium. The getters derive from those two sources, so nothing here has to be updated when the
 * room changes. Uuids come from the `handsUp` process, `progress` for raised hands and `accepted`
 * for the podium. Most lists then match them with the user list to get names, which leaves out
 * people who are gone. The protected getters hand subclasses the same stores, local user and
 * stars.
 */
import { computed, computedStruct, makeObservable } from 'mobx';
import { EduRoleType, EduRoleTypeEnum, EduSceneType } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import type { EduUser } from '../../session-core/room/records';
import type { RoomProperties } from '../../wire/room';
import type { BoardStore } from '../board';
import { liveGroups } from '../room/causes';
import type { RoomStore } from '../room';
import type { AppStore } from '../root/app-store';
import type { SceneStore } from '../scene';

/** A student who raised a hand (`coVideo` false) or stands on the podium. */
export interface CoVideoUser {
  userUuid: string;
  userName: string;
  coVideo: boolean;
}

export type RoleName = 'teacher' | 'student' | 'assistant' | 'invisible';

/** "forbidden": on the podium already. */
export type HandsUpState = 'default' | 'actived' | 'forbidden';

/** A big class has no stars; the other rooms' entries have only name and stars. */
interface Student extends Partial<Pick<EduUser, 'role' | 'userProperties'>> {
  uid?: string;
  name?: string;
  reward?: number;
}

/**
 * roleToString answers 'invisible' for a role without an entry here, so a role added elsewhere
 * stays invisible until it is listed.
 */
const ROLE_NAMES = new Map<EduRoleTypeEnum, RoleName>([
  [EduRoleTypeEnum.teacher, 'teacher'],
  [EduRoleTypeEnum.student, 'student'],
  [EduRoleTypeEnum.assistant, 'assistant'],
]);

/** Who raised a hand and who stands on the podium, as the room's properties say. It keeps nothing itself. */
export abstract class HandsUp {
  readonly appStore: AppStore;

  constructor(readonly roomStore: RoomStore) {
    this.appStore = roomStore.appStore;
    // Lists of a few people: most changes of the room leave them as they are.
    makeObservable<this, 'stars'>(this, {
      role: computed,
      teacherInfo: computed,
      onlineUserCount: computed,
      acceptedIds: computedStruct,
      acceptedUserList: computedStruct,
      acceptedCoVideoUserList: computedStruct,
      applyCoVideoUserList: computedStruct,
      handsUpStudentList: computedStruct,
      stars: computed,
      studentsMap: computed,
      handsUpState: computed,
      hasPrivateConversation: computed,
      inPrivateConversation: computed,
    });
  }

  get role(): RoleName {
    return this.roleToString(this.localRole);
  }

  /**
   * Undefined while no teacher is in the user list; teacherName and teacherUuid then fall back to
   * 'teacher' and an empty string.
   */
  get teacherInfo(): EduUser | undefined {
    return this.sceneStore.userList.find(({ role }) => role === EduRoleType.teacher);
  }

  get teacherName(): string {
    return this.teacherInfo?.userName ?? 'teacher';
  }

  get assistantNames(): string[] {
    const assistants = this.sceneStore.userList.filter(({ role }) => role === EduRoleType.assistant);
    return assistants.map(({ userName }) => userName);
  }

  get teacherUuid(): string {
    return this.teacherInfo?.userUuid ?? '';
  }

  /**
   * Counts the audience role alone: teachers, assistants and users whose role is `student` are not
   * in the number.
   */
  get onlineUserCount(): number {
    return this.sceneStore.userList.filter(({ role }) => role === EduRoleType.audience).length;
  }

  /**
   * Empty while the room has no hands-up process. The order is the room's own, and the podium's
   * tiles are laid out by it.
   */
  get acceptedList(): { userUuid: string }[] {
    return this.properties.processes?.handsUp?.accepted ?? [];
  }

  get acceptedIds(): string[] {
    return this.acceptedList.map(({ userUuid }) => userUuid);
  }

  /**
   * The same people as in acceptedCoVideoUserList, with only the flag different; handsUpState
   * looks at nothing but their uuids.
   */
  get acceptedUserList(): CoVideoUser[] {
    return this.usersAmong(this.acceptedIds, false);
  }

  get acceptedCoVideoUserList(): CoVideoUser[] {
    return this.usersAmong(this.acceptedIds, true);
  }

  get applyCoVideoUserList(): CoVideoUser[] {
    const applied = this.properties.processes?.handsUp?.progress ?? [];
    return this.usersAmong(
      applied.map(({ userUuid }) => userUuid),
      false,
    );
  }

  /**
   * Raised hands come first. Somebody in both lists appears twice, once with `coVideo` false and
   * once with true, so the uuid alone is no unique key here.
   */
  get handsUpStudentList(): CoVideoUser[] {
    return [...this.applyCoVideoUserList, ...this.acceptedCoVideoUserList];
  }

  /**
   * Counts hands of listed users only: if `progress` names just one person and that person has
   * left, this is 0 and teacherHandsUpState is 'default'.
   */
  get processUserCount(): number {
    return this.applyCoVideoUserList.length;
  }

  /**
   * Asks the uuids directly, so it holds even while the local user is missing from the user list;
   * handsUpState says 'default' then.
   */
  get isCoVideo(): boolean {
    return this.acceptedIds.includes(this.localUuid);
  }

  get coVideoUsers(): unknown[] {
    return this.properties.coVideo?.users ?? [];
  }

  /** By user uuid. The service keeps no list of a big class's students. */
  get studentsMap(): Record<string, Student> {
    if (!this.isBigClass) return this.properties.students ?? {};
    const entryOf = ({ userUuid: uid, userName: name, role, userProperties }: EduUser) =>
      [uid, { uid, name, role, userProperties }] as const;
    return Object.fromEntries(this.sceneStore.userList.map(entryOf));
  }

  get studentInfoList(): EduUser[] {
    return this.sceneStore.userList;
  }

  get handsUpState(): HandsUpState {
    const isIn = (users: CoVideoUser[]) => users.some(({ userUuid }) => userUuid === this.localUuid);
    // The podium is asked first: a local user in both `accepted` and `progress` gets 'forbidden',
    // not 'actived'.
    if (isIn(this.acceptedUserList)) return 'forbidden';
    return isIn(this.applyCoVideoUserList) ? 'actived' : 'default';
  }

  get teacherHandsUpState(): HandsUpState {
    return this.processUserCount ? 'actived' : 'default';
  }

  get hasPrivateConversation(): boolean {
    return liveGroups(this.roomStore.roomProperties).length > 0;
  }

  /** A group without members tells them by its key. */
  get inPrivateConversation(): boolean {
    const [first] = liveGroups(this.roomStore.roomProperties);
    if (!first) return false;
    const [key, { users }] = first;
    // The member list wins where there is one, because the key is matched by substring: the key
    // 'amy23' contains 'amy2' even if the only member is 'amy23'.
    return users ? users.some(({ userUuid }) => userUuid === this.localUuid) : key.includes(this.localUuid);
  }

  roleToString(role: EduRoleTypeEnum): RoleName {
    return ROLE_NAMES.get(role) ?? 'invisible';
  }

  protected get sceneStore(): SceneStore {
    return this.appStore.sceneStore;
  }

  protected get boardStore(): BoardStore {
    return this.appStore.boardStore;
  }

  protected get localUuid(): string {
    return this.roomStore.roomInfo.userUuid;
  }

  protected get localRole(): EduRoleTypeEnum {
    return this.roomStore.roomInfo.userRole;
  }

  protected get isHost(): boolean {
    return isHostRole(this.localRole);
  }

  /** By user uuid. A big class shows none. */
  protected get stars(): Map<string, number> {
    const students = this.isBigClass ? [] : Object.entries(this.roomStore.studentsReward);
    // A missing or non-numeric reward becomes 0. NaN would never equal itself, and the roster
    // compares stars with `===` to decide whether a row can be kept.
    return new Map(students.map(([userUuid, student]) => [userUuid, Number(student?.reward) || 0]));
  }

  private get isBigClass(): boolean {
    return this.roomStore.roomInfo.roomType === EduSceneType.SceneLarge;
  }

  /**
   * Partial, as a property may be absent from the room; the readers above therefore each bring
   * their own fallback.
   */
  private get properties(): Partial<RoomProperties> & { coVideo?: { users?: unknown[] } } {
    return this.roomStore.roomProperties;
  }

  private usersAmong(uuids: string[], coVideo: boolean): CoVideoUser[] {
    // The result follows the order of the user list, not of `uuids`. Uuids without a listed user
    // drop out, and a repeated one counts once.
    const wanted = new Set(uuids);
    return this.sceneStore.userList
      .filter(({ userUuid }) => wanted.has(userUuid))
      .map(({ userUuid, userName }) => ({ userUuid, userName, coVideo }));
  }
}
