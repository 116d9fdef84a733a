/*
 * Keeps a map from member number to cursor node in step with the members that pass a filter. An
 * update reuses the nodes of members still shown, creates nodes for new ones and removes the rest.
 * Resizing and going to rest are passed on to the nodes present.
 */
import { untracked } from 'mobx';
import type { MemberDisplayer } from '../../../sync/model/index';
import type { AbstractRenderEngine, ScreenImplement } from '../../engine/index';
import type { CursorAdapter } from './cursor-adapter';
import { CursorStateNode, type TextOf } from './cursor-state-node';
import { definitionOn } from './cursor-definition';

/** The cursors of one kind, one for each member that shows it. */
export class CursorStateNodesSet {
  private nodes = new Map<number, CursorStateNode>();

  constructor(
    private readonly idPrefix: string,
    private readonly adapter: CursorAdapter,
    private readonly engine: AbstractRenderEngine,
    private readonly screen: ScreenImplement,
    private readonly textOf: TextOf,
    private readonly isShown: (member: MemberDisplayer) => boolean,
  ) {}

  /** Whoever watches this hears of members that come, go or change their tool, not of each move. */
  updateMemberDisplayers(displayers: readonly MemberDisplayer[], isFixed: boolean): void {
    // Stays outside `untracked`, so that what the filter reads, such as the tool, can wake the
    // caller's reaction.
    const shown = displayers.filter(this.isShown);
    untracked(() => this.update(shown, isFixed));
  }

  private update(shown: readonly MemberDisplayer[], isFixed: boolean): void {
    const before = this.nodes;
    this.nodes = new Map();
    for (const member of shown) {
      const known = before.get(member.memberId);
      known?.updateDisplayer(member, isFixed);
      this.nodes.set(member.memberId, known ?? this.create(member, isFixed));
      // Whoever is matched leaves `before`, so what remains has gone: with nodes 1 and 2 and
      // members 2 and 3, node 2 is kept, 3 created and 1 removed.
      before.delete(member.memberId);
    }
    for (const node of before.values()) node.remove();
  }

  updateScreenSize(): void {
    for (const node of this.nodes.values()) node.updateScreenSize();
  }

  goToRest(): void {
    for (const node of this.nodes.values()) node.goToRest();
  }

  removeAll(): void {
    for (const node of this.nodes.values()) node.remove();
    // Otherwise a later update would take removed nodes for known ones and not create them anew.
    this.nodes.clear();
  }

  private create(member: MemberDisplayer, isFixed: boolean): CursorStateNode {
    const { idPrefix, adapter, screen, textOf } = this;
    return new CursorStateNode(
      { idPrefix, adapter, screen, textOf, definition: definitionOn(this.engine) },
      member,
      isFixed,
    );
  }
}
