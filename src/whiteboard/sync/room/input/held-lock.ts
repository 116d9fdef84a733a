import type { ApplianceManager, Commit } from '../../model/index';

interface HeldLockOptions {
  model: ApplianceManager;
  canWrite(): boolean;
  /** This client's own; none while it only reads. */
  memberId(): number | undefined;
  onCommit(committer: Commit): void;
}

/**
 * The key that keeps proportions, as this client's member holds it. Each tool of the model remembers what it
 * was last told, in every copy of the board. So a tool that is put away hears that the key is up, and the next
 * one that it is down.
 */
export class HeldLock {
  /** Code of the key that is down. */
  private key: string | undefined;
  /** The member whose tool in hand takes the key for held. */
  private toldMember: number | undefined;

  constructor(private readonly options: HeldLockOptions) {}

  /** A keyboard tells it again and again. */
  press(key: string): void {
    this.key = key;
    this.refresh();
  }

  /** Any key, unless one is named. */
  letGo(key = this.key): void {
    if (key === this.key) this.key = undefined;
    this.refresh();
  }

  /** To be called when the model can be changed again. */
  refresh(): void {
    this.tell(this.key !== undefined);
  }

  /** Changes the tool in hand. */
  handOver<Result>(change: () => Result): Result {
    this.tell(false);
    const result = change();
    this.refresh();
    return result;
  }

  private tell(isHeld: boolean): void {
    const { model, canWrite, memberId, onCommit } = this.options;
    if (!canWrite() || isHeld === (this.toldMember === memberId())) return;
    this.toldMember = isHeld ? memberId() : undefined;
    const committer = isHeld ? model.onKeyDown({ kind: 'lock' }) : model.onKeyUp({ kind: 'lock' });
    if (committer) onCommit(committer);
  }
}
