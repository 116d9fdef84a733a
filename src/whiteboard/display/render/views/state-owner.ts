/** Keeps a frozen record of settings. Values count as changed by identity. */
export abstract class StateOwner<State extends object> {
  private current: Readonly<State>;

  constructor(state: State) {
    this.current = Object.freeze({ ...state });
  }

  get state(): Readonly<State> {
    return this.current;
  }

  /** Whether anything changed. */
  putState(partial: Partial<State>): boolean {
    const previous = this.current;
    const keys = Object.keys(partial) as (keyof State)[];
    if (keys.every((key) => Object.is(previous[key], partial[key]))) return false;
    this.current = Object.freeze({ ...previous, ...partial });
    this.onStateUpdate(partial, previous);
    return true;
  }

  protected abstract onStateUpdate(partial: Partial<State>, previous: Readonly<State>): void;
}

/** Holds the settings of an owner that doesn't exist yet, and hands them on when it does. */
export class StateProxy<State extends object, Owner extends StateOwner<State>> {
  private bound: Owner | undefined;

  constructor(private waiting: State) {}

  get owner(): Owner | undefined {
    return this.bound;
  }
  get state(): Readonly<State> {
    return this.bound?.state ?? this.waiting;
  }

  putState(partial: Partial<State>): void {
    if (this.bound) this.bound.putState(partial);
    else this.waiting = { ...this.waiting, ...partial };
  }

  /** To be called with the owner that was made from `state`. */
  updateOwner(owner: Owner): void {
    this.bound = owner;
  }
}
