import { copy } from '../engine/index';
import type { ApplianceManager, MemberStateRecord, ViewMode } from '../model/index';
import { beginning } from '../model/members/view-state';

/**
 * What this client's member has chosen. A grant of the board, a restart of the service and a long cut
 * all make a new member; it goes on with the tool and the colour of the one before.
 */
export class OwnMember {
  private id: number | undefined;
  private memberState: MemberStateRecord | undefined;
  /** Only a lost line takes the view mode along; a grant brings one of its own. */
  private lostViewMode: ViewMode | undefined;

  /** To be called before anybody hears that this client may write. */
  enter(id: number, model: ApplianceManager): void {
    if (id !== this.id) {
      if (this.memberState) model.setMemberState(this.memberState);
      if (this.lostViewMode) model.setViewState(beginning(this.lostViewMode));
    }
    this.id = id;
    this.lostViewMode = undefined;
    this.remember(model.getMemberState());
  }

  remember(memberState: MemberStateRecord): void {
    this.memberState = copy(memberState);
  }

  loseLine(viewMode: ViewMode): void {
    this.lostViewMode ??= viewMode;
  }

  findLine(): void {
    this.lostViewMode = undefined;
  }
}
