import { action, compareShallow, makeObservable, observable, observableRef } from 'mobx';
import { Delayer } from '../../../sync/engine/timing';
import type { MemberDisplayer } from '../../../sync/model/index';
import type { RoomBeside } from './cursor-adapter';

/** Ms after its last deed in which a pointer still points at something. */
const REST_MS = 6000;

type Pointer = Pick<MemberDisplayer, 'cursorX' | 'cursorY' | 'isPressed'>;

/**
 * Whether a member's mark says anything now. A finger or a mouse that lies still would cover the board for minutes,
 * and so would that of a member whose page has gone in the middle of a word or a stroke.
 */
export class Presence {
  isTyping = false;
  isFelt = false;
  /** Between the mark's place and the edges of the screen. */
  room: RoomBeside = { right: Infinity, below: Infinity };
  private latest: Pointer | undefined;
  private typed: string | undefined;
  private readonly rest = new Delayer(() => this.goToRest());

  constructor() {
    makeObservable(this, {
      isTyping: observable,
      isFelt: observable,
      room: observableRef,
      follow: action,
      goToRest: action,
    });
  }

  /** `typed` is what stands in the text that the member writes, if any. */
  follow({ cursorX, cursorY, isPressed }: Pointer, typed: string | undefined, room = this.room): void {
    this.isTyping = typed !== undefined;
    if (!compareShallow(room, this.room)) this.room = room;
    const { latest, typed: typedBefore } = this;
    this.latest = { cursorX, cursorY, isPressed };
    this.typed = typed;
    // Where it was found may be minutes old.
    if (!latest) return;
    if (!compareShallow(this.latest, latest) || (typed !== undefined && typed !== typedBefore)) {
      this.isFelt = true;
      this.rest.refreshAndInvokeAfterInterval(REST_MS);
      // The pointer still lies on the first words.
    } else if (typed !== typedBefore) this.goToRest();
  }

  goToRest(): void {
    this.rest.cancel();
    this.isFelt = false;
  }
}
