/*
 * Keeps what one member brings into the room and changes while there. Settings and view are
 * replaced as whole records: a setter merges the partial over the present one, has the result
 * checked and stores it. Changes of settings, scene changes, outside events and the end of work
 * are passed on to every tool the member owns, not just the one in hand. The current tool isn't
 * stored but looked up by the name in the member state.
 */
import type { DeviceType } from '../../../primitives';
import { Synced } from '../../engine/index';
import type { Gesture } from '../appliances/gesture';
import type { SceneNode } from '../components/scene-node';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';
import type { ExecutorHub } from '../undo/executor-hub';
import { MemberDisplayer } from './member-displayer';
import type { MemberStateRecord } from './member-state';
import { checkedMemberState, checkedViewState } from './state-checks';
import { ViewMode, type ViewStateRecord } from './view-state';

export interface MemberInformation {
  /** User id. */
  id: string;
  session: string;
  /** The record that the member joined with. */
  payload: unknown;
}

export type Appliances = Readonly<Record<string, Gesture>>;

export interface EnteringMember {
  memberId: number;
  deviceType: DeviceType;
  information: MemberInformation;
  appliances: Appliances;
  memberState: MemberStateRecord;
  executorHub: ExecutorHub;
}

/** One member of the room: who it is, its tools with their settings, its view and its undo. */
export class MemberRecord extends Synced {
  /**
   * With declare these lines are types only and emit no code; the first values come from the
   * constructor.
   */
  declare isRtcConnected: boolean;
  declare protected _memberId: number;
  declare protected _deviceType: DeviceType;
  declare protected _information: MemberInformation;
  declare protected executorHub: ExecutorHub;
  declare protected appliances: Appliances;
  declare cursorX: number;
  declare cursorY: number;
  declare protected memberState: MemberStateRecord;
  declare protected viewState: ViewStateRecord;
  declare isPressed: boolean;
  declare isCursorInScene: boolean;

  /**
   * The view comes apart from the entering member because it depends on the room: MembersManager
   * works it out from whoever is broadcasting or directing.
   */
  constructor(member: EnteringMember, viewState: ViewStateRecord) {
    super();
    this._memberId = member.memberId;
    this._deviceType = member.deviceType;
    this._information = member.information;
    this.executorHub = member.executorHub;
    this.appliances = member.appliances;
    this.memberState = member.memberState;
    this.viewState = viewState;
    this.isRtcConnected = false;
    this.cursorX = 0;
    this.cursorY = 0;
    this.isPressed = false;
    this.isCursorInScene = false;
  }

  get information(): MemberInformation {
    return this._information;
  }
  get memberId(): number {
    return this._memberId;
  }
  get deviceType(): DeviceType {
    return this._deviceType;
  }
  get displayer(): MemberDisplayer {
    return new MemberDisplayer(this);
  }
  get currentAppliance(): Gesture | undefined {
    return this.getAppliance(this.memberState.currentApplianceName);
  }

  /** A pointer that has left the member's own view points at nothing. */
  isCursorOutOfBounds(): boolean {
    const { originX, originY, width, height, mode } = this.viewState;
    // A follower carries the broadcaster's rectangle rather than one of its own, and a size of 0
    // means that there is no view to measure against. Neither can rule a pointer out.
    if (mode === ViewMode.Follower || width <= 0 || height <= 0) return false;
    const [x, y] = [this.cursorX - originX, this.cursorY - originY];
    // The edges still belong to the view: with originX 100 and width 800, a cursor at x 900 gives
    // 800 and is inside, while 901 is out.
    return x < 0 || y < 0 || x > width || y > height;
  }

  getAppliance(name: string): Gesture | undefined {
    // Looks at own keys only, so a name such as "constructor" doesn't find something inherited
    // from Object.prototype.
    return Object.hasOwn(this.appliances, name) ? this.appliances[name] : undefined;
  }

  setViewMode(mode: ViewMode): void {
    this.viewState = { ...this.viewState, mode };
  }

  notifyAllThatSceneChanged(previousPath: ScenePath): void {
    for (const appliance of Object.values(this.appliances)) appliance.onSceneChanged(previousPath);
  }

  /** The tools first end what they were at on the page before. */
  turnTo(page: SceneNode): void {
    // Comes before the view changes, so the tools finish while the view state still holds the page
    // they worked on.
    this.destroy();
    this.viewState = { ...this.viewState, page };
  }

  getMemberState(): MemberStateRecord {
    return this.memberState;
  }

  getExecutorHub(): ExecutorHub {
    return this.executorHub;
  }

  getViewState(): ViewStateRecord {
    return this.viewState;
  }

  /** Without a word on the press, it stays as it is. */
  setCursor(x: number, y: number, isInScene: boolean, isPressed?: boolean): void {
    // Checked before the first assignment, so a refused call leaves the old place whole. A NaN
    // would also make each comparison in isCursorOutOfBounds false and pass as inside.
    if (!Number.isFinite(x) || !Number.isFinite(y)) throw new Error('invalid place of the pointer');
    this.cursorX = x;
    this.cursorY = y;
    this.isCursorInScene = isInScene;
    if (isPressed !== undefined) this.isPressed = isPressed;
  }

  /** Shows what the broadcaster shows; the ratio of its pixels stays this member's own. */
  changeToFollower({ originX, originY, width, height }: ViewStateRecord): void {
    // The page stays this member's own as well, since only the mode and the rectangle are taken
    // over.
    this.viewState = { ...this.viewState, mode: ViewMode.Follower, originX, originY, width, height };
  }

  setMemberState(partial: Partial<MemberStateRecord>): MemberStateRecord {
    const previous = this.memberState;
    // The merged record is checked, not the partial. A key given as undefined overrides the old
    // value in the spread, so leave out what shall stay.
    this.memberState = checkedMemberState({ ...previous, ...partial });
    // Runs after the new state is stored, so a tool that reads the member back sees the same state
    // that it is handed.
    for (const appliance of Object.values(this.appliances))
      appliance.onMemberStateChanged(this.memberState, previous);
    return this.memberState;
  }

  setViewState(partial: Partial<ViewStateRecord>): ViewStateRecord {
    this.viewState = checkedViewState({ ...this.viewState, ...partial });
    return this.viewState;
  }

  dispatchVennorEvent(name: string, payload: unknown): void {
    for (const appliance of Object.values(this.appliances)) appliance.onVennorEvent(name, payload);
  }

  /**
   * Ends the work of the tools but leaves the record as it is. turnTo calls it for a member that
   * stays, so the tools must be able to go on afterwards.
   */
  destroy(): void {
    for (const appliance of Object.values(this.appliances)) appliance.onDestroy();
  }
}

declare({ classId: 7, clazz: MemberRecord });
