/*
 * Passes every read straight through to the MemberRecord and keeps nothing but that reference, so
 * a displayer needs no refresh when the member changes.
 */
import type { DeviceType } from '../../../primitives';
import type { ApplianceNames } from '../appliances/appliance-names';
import type { MemberInformation, MemberRecord } from './member-record';
import type { MemberStateRecord } from './member-state';
import type { ViewMode } from './view-state';

/** A live look at a member, for lists and remote cursors: who reads one field hears of that field only. */
export class MemberDisplayer {
  constructor(private readonly member: MemberRecord) {}

  get memberId(): number {
    return this.member.memberId;
  }
  get deviceType(): DeviceType {
    return this.member.deviceType;
  }
  get information(): MemberInformation {
    return this.member.information;
  }
  get currentApplianceName(): ApplianceNames {
    return this.memberState.currentApplianceName;
  }
  get mode(): ViewMode {
    return this.member.getViewState().mode;
  }
  get memberState(): MemberStateRecord {
    return this.member.getMemberState();
  }
  /**
   * A tool may pin the cursor to a point of the scene. The ?? lets a pinned 0 count and falls back
   * to the pointer's last place only without a pin.
   */
  get cursorX(): number {
    return this.member.currentAppliance?.fixedCursorInScenePoint?.x ?? this.member.cursorX;
  }
  get cursorY(): number {
    return this.member.currentAppliance?.fixedCursorInScenePoint?.y ?? this.member.cursorY;
  }
  /**
   * Both must hold: the last report put the pointer in the scene, and it lies within the member's
   * view.
   */
  get isCursorInScene(): boolean {
    return this.member.isCursorInScene && !this.member.isCursorOutOfBounds();
  }
  get isPressed(): boolean {
    return this.member.isPressed;
  }
}
