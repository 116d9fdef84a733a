import { Reaction } from 'mobx';

type Outcome<Value> = { value: Value } | { error: unknown };

/** A value made of the model when it is asked for. It tells once when the model has changed since. */
export class TrackedValue<Value> {
  private readonly reaction: Reaction;
  private current: Outcome<Value> | undefined;

  constructor(
    private readonly compute: () => Value,
    onStale: () => void,
  ) {
    this.reaction = new Reaction('whiteboard.picture', () => {
      this.current = undefined;
      onStale();
    });
  }

  /** Fails as the making did, until the model has changed. */
  get value(): Value {
    if (!this.current) this.reaction.track(() => (this.current = this.make()));
    if ('error' in this.current!) throw this.current.error;
    return this.current!.value;
  }

  dispose(): void {
    this.reaction.dispose();
  }

  private make(): Outcome<Value> {
    try {
      return { value: this.compute() };
    } catch (error) {
      return { error };
    }
  }
}
