import { compareStructural, computed, reaction, runInAction, type IComputedValue } from 'mobx';
import { isOwnChange, ownChange } from '../../engine/batch';
import { copyWhenRead, handOut } from './live-view';

type Getters<State> = { readonly [Key in keyof State]: () => State[Key] };

interface StateTriggerOptions<State> {
  getters: Getters<State>;
  /** Hands out the live values instead of copies. */
  useObservableState: boolean;
  /** Silent about what this client's user changes. */
  onlyCallbackRemoteStateModify: boolean;
  /** For what he changes later than at his click, as a camera that glides. */
  isOwn(key: keyof State): boolean;
  onStateChanged(changed: Partial<State>): void;
}

type Values<State> = { [Key in keyof State]: State[Key] };

/** A record that is read off the replicated model, and a call for each change of it. */
export class StateTrigger<State extends object> {
  private readonly keys: (keyof State)[];
  private readonly values: { [Key in keyof State]: IComputedValue<State[Key]> };
  /** For callers who observe: each key is read when it is used. */
  private readonly liveState: State;
  private readonly stop: () => void;

  constructor(private readonly options: StateTriggerOptions<State>) {
    const { getters } = options;
    this.keys = Object.keys(getters) as (keyof State)[];
    const entries = this.keys.map((key) => [key, computed(getters[key], { equals: compareStructural })]);
    this.values = Object.fromEntries(entries) as typeof this.values;
    this.liveState = this.createLiveState();
    this.stop = reaction(
      () => this.read(),
      (now, before) => this.compare(now, before),
    );
  }

  get state(): State {
    return this.options.useObservableState ? this.liveState : copyWhenRead(this.read());
  }

  /** Runs a change of this client. */
  activeUpdate<T>(change: () => T): T {
    return ownChange(() => runInAction(change));
  }

  dispose(): void {
    this.stop();
  }

  private createLiveState(): State {
    const fields = this.keys.map((key) => [key, { get: () => this.valueOf(key), enumerable: true }]);
    return Object.freeze(Object.defineProperties({}, Object.fromEntries(fields))) as State;
  }

  /** As callers get it. */
  private valueOf<Key extends keyof State>(key: Key): State[Key] {
    return handOut(() => this.values[key].get(), this.options.useObservableState);
  }

  private valuesOf(keys: readonly (keyof State)[]): State {
    return Object.fromEntries(keys.map((key) => [key, this.valueOf(key)])) as State;
  }

  private read(): Values<State> {
    return Object.fromEntries(this.keys.map((key) => [key, this.values[key].get()])) as Values<State>;
  }

  private compare(now: Values<State>, before: Values<State>): void {
    const { isOwn, onlyCallbackRemoteStateModify, onStateChanged } = this.options;
    const isSilent = (key: keyof State) => onlyCallbackRemoteStateModify && (isOwnChange() || isOwn(key));
    const changed = this.keys.filter((key) => before[key] !== now[key] && !isSilent(key));
    if (changed.length) onStateChanged(this.valuesOf(changed));
  }
}
