/*
 * Keeps the room's members by id and settles whose view each of them sees. A change of view goes
 * through setViewState, which first settles who broadcasts, then stores the view, then copies it
 * to the followers; that order matters. Entering and leaving replace the map and choose the
 * director anew. Most readers answer undefined for an unknown id, and getViewState answers with
 * the default view. Changes to a member's settings, page or view throw for an unknown id, whereas
 * a cursor report for one is dropped.
 */
import type { Color, DeviceType } from '../../../primitives';
import { Synced } from '../../engine/index';
import type { Gesture } from '../appliances/gesture';
import type { SceneNode } from '../components/scene-node';
import type { SceneManager } from '../scenes/scene-manager';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';
import type { ExecutorHub } from '../undo/executor-hub';
import type { MemberDisplayer } from './member-displayer';
import { MemberRecord, type EnteringMember, type MemberInformation } from './member-record';
import type { MemberStateRecord } from './member-state';
import { ViewMode, type ViewStateRecord } from './view-state';

/** One for each member in turn, so that two people rarely draw in the same colour. */
const COLORS: readonly Color[] = [
  [236, 52, 85],
  [31, 119, 222],
  [22, 160, 93],
  [245, 133, 31],
  [130, 71, 214],
  [0, 158, 170],
  [214, 58, 160],
  [121, 85, 61],
];

/**
 * Stands in while nobody's view can be shown. Its size of 0 keeps isCursorOutOfBounds from ruling
 * out any pointer.
 */
const UNSEEN_VIEW: ViewStateRecord = {
  mode: ViewMode.Freedom,
  originX: 0,
  originY: 0,
  width: 0,
  height: 0,
  pixelWidth: 1,
};

/**
 * The members of the room and whose view they share. The broadcaster asked for it; all in mode
 * Follower show its view. The director is the member whose view a newcomer starts with while nobody
 * broadcasts: the one that has been here longest.
 */
export class MembersManager extends Synced {
  declare protected scenes: SceneManager;
  declare protected initiativeColors: readonly Color[];
  /**
   * Replaced by a new object on entry and on leaving. Whole-number ids come out in ascending order
   * as keys, whatever the order of entry, and getMemberIdWithUserId builds on that.
   */
  declare protected membersMap: Readonly<Record<string, MemberRecord>>;
  /**
   * Undefined while the room is empty.
   */
  declare protected directorId: number | undefined;
  declare protected broadcasterId: number | undefined;

  constructor(scenes: SceneManager) {
    super();
    this.scenes = scenes;
    this.initiativeColors = COLORS;
    this.membersMap = {};
  }

  isMemberExits(memberId: number): boolean {
    return this.membersMap[memberId] !== undefined;
  }

  getBroadcasterId(): number | undefined {
    return this.broadcasterId;
  }

  findMemberIdWithUserId(userId: string): number | undefined {
    return this.getMemberIdWithUserId(userId);
  }

  getInformationWithMemberId(memberId: number): MemberInformation | undefined {
    return this.membersMap[memberId]?.information;
  }

  getMemberDisplayers(): MemberDisplayer[] {
    return Object.values(this.membersMap).map((member) => member.displayer);
  }

  memberEnter(entering: EnteringMember): void {
    // The view is worked out before the member is in the map, so the first one in gets the unseen
    // view, and a newcomer during a broadcast starts as a follower.
    const member = new MemberRecord(entering, this.enterMemberViewState());
    this.membersMap = { ...this.membersMap, [entering.memberId]: member };
    this.updateDirector();
  }

  memberLeave(memberId: number): void {
    const { [memberId]: member, ...others } = this.membersMap;
    if (!member) return;
    // The tools end their work while the member can still be found in the map; after the next
    // line, a lookup by its id gives nothing.
    member.destroy();
    this.membersMap = others;
    // Followers keep the last rectangle they were given. The director is chosen anew below: when 1
    // leaves a room of 1, 2 and 3, it becomes 2.
    if (this.broadcasterId === memberId) this.cancelBroadcaster();
    this.updateDirector();
  }

  getDeviceType(memberId: number): DeviceType | undefined {
    return this.membersMap[memberId]?.deviceType;
  }

  getMemberState(memberId: number): MemberStateRecord | undefined {
    return this.membersMap[memberId]?.getMemberState();
  }

  getExecutorHub(memberId: number): ExecutorHub | undefined {
    return this.membersMap[memberId]?.getExecutorHub();
  }

  /** The latest one: after a reload a user's old member may linger for a while. */
  getMemberIdWithUserId(userId: string): number | undefined {
    // The last entry is the one with the highest id. If a user has members 2 and 5, the answer is
    // 5.
    return Object.values(this.membersMap).findLast(({ information }) => information.id === userId)?.memberId;
  }

  getViewState(memberId: number): ViewStateRecord {
    return this.membersMap[memberId]?.getViewState() ?? this.getDefaultViewState();
  }

  setMemberState(memberId: number, partial: Partial<MemberStateRecord>): MemberStateRecord {
    return this.member(memberId).setMemberState(partial);
  }

  turnTo(memberId: number, page: SceneNode): void {
    this.member(memberId).turnTo(page);
  }

  setViewState(memberId: number, partial: Partial<ViewStateRecord>): ViewStateRecord {
    const member = this.member(memberId);
    // Without a mode the member keeps its own, so a broadcaster that merely moves its view goes on
    // broadcasting.
    const { mode = member.getViewState().mode, ...view } = partial;
    // Comes before the view is stored and sent. The former broadcaster is a follower by then and
    // receives the new view with the others.
    if (mode === ViewMode.Broadcaster) this.becomeNewBroadcast(memberId);
    else if (this.broadcasterId === memberId) this.cancelBroadcaster();
    member.setViewState({ ...view, mode });
    // Has to follow the line that stores the view, because the broadcast reads it back from the
    // member.
    if (mode === ViewMode.Broadcaster) this.broadcastViewToAllRoom();
    // What a follower shows isn't its own to say.
    const broadcaster = this.membersMap[this.broadcasterId ?? NaN];
    // Overwrites the rectangle just stored: a follower that sends originX 99 while the broadcaster
    // is at 5 ends up at 5.
    if (mode === ViewMode.Follower && broadcaster) member.changeToFollower(broadcaster.getViewState());
    return member.getViewState();
  }

  setCursor(memberId: number, x: number, y: number, isInScene: boolean, isPressed?: boolean): void {
    this.membersMap[memberId]?.setCursor(x, y, isInScene, isPressed);
  }

  setRtcState(memberId: number, isConnected: boolean): void {
    this.member(memberId).isRtcConnected = isConnected;
  }

  dispatchVennorEvent(memberId: number, name: string, payload: unknown): void {
    this.member(memberId).dispatchVennorEvent(name, payload);
  }

  notifyAllThatSceneChanged(previousPath: ScenePath): void {
    for (const member of Object.values(this.membersMap)) member.notifyAllThatSceneChanged(previousPath);
  }

  getAppliance(name: string, memberId: number): Gesture | undefined {
    return this.membersMap[memberId]?.getAppliance(name);
  }

  currentAppliance(memberId: number): Gesture | undefined {
    return this.membersMap[memberId]?.currentAppliance;
  }

  /** The colour for the next member: one that nobody has, while there are any. */
  initiativeColor(): Color {
    // Goes by the stroke colours in use now, so a member that picks another colour sets its old
    // one free.
    const free = this.initiativeColors.find((color) => !this.anyMemberHasColor(color));
    const count = Object.keys(this.membersMap).length;
    // With all eight colours taken, the count of members picks one: 8 members give index 0, 9 give
    // index 1.
    return free ?? this.initiativeColors[count % this.initiativeColors.length]!;
  }

  private member(memberId: number): MemberRecord {
    const member = this.membersMap[memberId];
    if (!member) throw new Error(`cannot find member ${memberId}`);
    return member;
  }

  private enterMemberViewState(): ViewStateRecord {
    // The shown member's pixel ratio belongs to its own screen, so a newcomer starts with 1.
    return { ...this.getDefaultViewState(), pixelWidth: UNSEEN_VIEW.pixelWidth };
  }

  /** What readers and newcomers see. */
  private getDefaultViewState(): ViewStateRecord {
    const mode = this.broadcasterId === undefined ? ViewMode.Freedom : ViewMode.Follower;
    // The broadcaster goes before the director. With neither, the key becomes "NaN", which no
    // numeric id matches, and the unseen view is used.
    const shown = this.membersMap[this.broadcasterId ?? this.directorId ?? NaN];
    // The page is left out because it is the shown member's own.
    const { page: _, ...view } = shown?.getViewState() ?? UNSEEN_VIEW;
    return { ...view, mode };
  }

  private updateDirector(): void {
    const ids = Object.values(this.membersMap).map((member) => member.memberId);
    // The lowest id wins. The comparison has to be numeric, as a plain sort compares text and
    // would put 10 before 9.
    this.directorId = ids.toSorted((a, b) => this.compareDirector(a, b))[0];
  }

  /** Followers stay followers: they go on when somebody broadcasts again. */
  private cancelBroadcaster(): void {
    this.broadcasterId = undefined;
  }

  private becomeNewBroadcast(memberId: number): void {
    const previous = this.broadcasterId;
    // Without this return, a broadcaster that moves its view would be turned into a follower by
    // the next line.
    if (previous === memberId) return;
    if (previous !== undefined) this.membersMap[previous]?.setViewMode(ViewMode.Follower);
    this.broadcasterId = memberId;
  }

  private broadcastViewToAllRoom(): void {
    // The id is set here, as setViewState calls this only after becomeNewBroadcast.
    const view = this.getViewState(this.broadcasterId!);
    // Members in mode Freedom keep their own view, and so does the broadcaster, whose mode isn't
    // Follower.
    for (const member of Object.values(this.membersMap))
      if (member.getViewState().mode === ViewMode.Follower) member.changeToFollower(view);
  }

  private anyMemberHasColor(color: Color): boolean {
    return Object.values(this.membersMap).some((member) =>
      this.isColorEquals(member.getMemberState().strokeColor, color),
    );
  }

  private isColorEquals(a: Color, b: Color): boolean {
    return a.every((value, i) => value === b[i]);
  }

  private compareDirector(a: number, b: number): number {
    return a - b;
  }
}

declare({ classId: 8, clazz: MembersManager });
