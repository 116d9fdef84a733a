import { action, compareShallow, makeObservable, observable } from 'mobx';
import { Delayer } from '../../../sync/engine/timing';
import type { MemberDisplayer } from '../../../sync/model/index';

/** Ms after its last move in which a pointer still points at something. */
const REST_MS = 6000;

type Pointer = Pick<MemberDisplayer, 'cursorX' | 'cursorY' | 'isPressed'>;

/** Whether a member's mark says anything now. A finger or a mouse that lies still would cover the board for minutes. */
export class Presence {
  isTyping = false;
  private isMoving = false;
  private latest: Pointer | undefined;
  private readonly rest = new Delayer(() => this.goToRest());

  constructor() {
    makeObservable<this, 'isMoving'>(this, {
      isTyping: observable,
      isMoving: observable,
      follow: action,
      goToRest: action,
    });
  }

  get isFelt(): boolean {
    return this.isTyping || this.isMoving;
  }

  follow({ cursorX, cursorY, isPressed }: Pointer, isTyping: boolean): void {
    this.isTyping = isTyping;
    const pointer = { cursorX, cursorY, isPressed };
    if (compareShallow(pointer, this.latest)) return;
    this.latest = pointer;
    this.isMoving = true;
    if (isPressed) this.rest.cancel();
    else this.rest.refreshAndInvokeAfterInterval(REST_MS);
  }

  goToRest(): void {
    this.rest.cancel();
    this.isMoving = false;
  }
}
