import { Reaction } from 'mobx';

/** A value made of the model when it is asked for. It tells once when the model has changed since. */
export class TrackedValue<Value> {
  private readonly reaction: Reaction;
  private current: { value: Value } | undefined;

  constructor(
    private readonly compute: () => Value,
    onStale: () => void,
  ) {
    this.reaction = new Reaction('whiteboard.picture', () => {
      this.current = undefined;
      onStale();
    });
  }

  get value(): Value {
    if (!this.current) this.reaction.track(() => (this.current = { value: this.compute() }));
    return this.current!.value;
  }

  dispose(): void {
    this.reaction.dispose();
  }
}
