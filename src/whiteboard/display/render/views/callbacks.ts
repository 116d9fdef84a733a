/** Callbacks as callers give them; only `willInterceptKeyboardEvent` is asked for an answer. */
export type CallbackTable<Callbacks> = {
  [Name in keyof Callbacks]?: Callbacks[Name] extends unknown[]
    ? (...args: Callbacks[Name]) => Name extends 'willInterceptKeyboardEvent' ? boolean : void
    : never;
};

type Table<Callbacks> = Required<CallbackTable<Callbacks>>;
type AnyListener = (...args: never[]) => unknown;
type Forward<Callbacks> = <Name extends keyof Callbacks>(
  name: Name,
  invoker: (listener: Table<Callbacks>[Name]) => void,
) => void;

/** Named lists of callbacks: those of a room, a player, the views hub or a view. */
export class CallbacksImplement<Callbacks> {
  private readonly lists = new Map<keyof Callbacks, Set<unknown>>();
  private readonly forwards = new Map<keyof Callbacks, Forward<Callbacks>[]>();

  constructor(table: CallbackTable<Callbacks> = {}) {
    for (const [name, listener] of Object.entries(table))
      if (typeof listener === 'function') this.listOf(name as keyof Callbacks).add(listener.bind(table));
  }

  on<Name extends keyof Callbacks>(name: Name, listener: Table<Callbacks>[Name]): void {
    this.listOf(name).add(listener);
  }

  off<Name extends keyof Callbacks>(name: Name, listener: Table<Callbacks>[Name]): void {
    this.lists.get(name)?.delete(listener);
  }

  /** Calls `invoker` with each listener of that name; gives how many there were. */
  dispatch<Name extends keyof Callbacks>(
    name: Name,
    invoker: (listener: Table<Callbacks>[Name]) => void,
  ): number {
    const listeners = [...this.listOf(name)] as Table<Callbacks>[Name][];
    for (const listener of listeners) invoker(listener);
    for (const forward of this.forwards.get(name) ?? []) forward(name, invoker);
    return listeners.length;
  }

  /** Passes every event of that name on to another table, which has one of the same name. */
  forwardTo<Name extends keyof Callbacks>(
    name: Name,
    other: Pick<CallbacksImplement<Pick<Callbacks, Name>>, 'dispatch'>,
  ): void {
    const forward = ((_name: Name, invoker: (listener: AnyListener) => void) =>
      other.dispatch(name, invoker as never)) as unknown as Forward<Callbacks>;
    this.forwards.set(name, [...(this.forwards.get(name) ?? []), forward]);
  }

  private listOf(name: keyof Callbacks): Set<unknown> {
    const list = this.lists.get(name) ?? new Set();
    this.lists.set(name, list);
    return list;
  }
}
