type Callback = (...args: unknown[]) => void;

/**
 * A fixed copy of an owner's callbacks, none of which can break off the work of whoever calls it.
 * One that wasn't given stays absent: callers may have something else to do then.
 */
export function wrapCallbacks<Callbacks extends object>(
  callbacks: Callbacks,
  onError: (name: string, error: unknown) => void,
): Readonly<Callbacks> {
  const guard =
    (name: string, callback: Callback): Callback =>
    (...args) => {
      try {
        callback.apply(callbacks, args);
      } catch (error) {
        onError(name, error);
      }
    };
  const given = Object.entries(callbacks) as [string, Callback | undefined][];
  const guarded = given.map(([name, callback]) => [name, callback && guard(name, callback)]);
  return Object.freeze(Object.fromEntries(guarded) as Callbacks);
}
