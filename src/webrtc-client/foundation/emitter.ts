import type { EventMap } from '../../base/emitter';
import { ErrorCode, OrvanaRTCError } from './errors';

type Listener<A extends unknown[]> = (...args: A) => void;
interface Entry {
  listener: unknown;
  once: boolean;
}

/**
 * Listener arguments of an event that asks its owner for something: the event's own arguments,
 * then the callback that answers and the one that refuses.
 */
export type Question<Args extends unknown[] = [], Answer = void> = [
  ...args: Args,
  answer: (value: Answer) => void,
  fail: (error: unknown) => void,
];
type ArgsOf<Q> = Q extends [...infer Args, (value: never) => void, (error: unknown) => void] ? Args : never;
type AnswerOf<Q> = Q extends [...unknown[], (value: infer Answer) => void, (error: unknown) => void]
  ? Answer
  : never;

/**
 * Base of every class of the WebRTC client that has listeners. Other than the emitter of the
 * layers above, it holds a listener once per event, and a listener that throws ends the emission:
 * the component that told the event is the one to deal with it.
 */
export class SdkEventEmitter<E extends EventMap<E>> {
  /** Only a type: through it the functions that ask learn the events of a subclass. */
  declare readonly _eventTypes?: E;
  private readonly entries = new Map<PropertyKey, Entry[]>();

  getListeners<K extends keyof E>(event: K): Listener<E[K]>[] {
    return (this.entries.get(event) ?? []).map(({ listener }) => listener as Listener<E[K]>);
  }

  on<K extends keyof E>(event: K, listener: Listener<E[K]>): void {
    this.add(event, listener, false);
  }

  addListener<K extends keyof E>(event: K, listener: Listener<E[K]>): void {
    this.add(event, listener, false);
  }

  once<K extends keyof E>(event: K, listener: Listener<E[K]>): void {
    this.add(event, listener, true);
  }

  off<K extends keyof E>(event: K, listener: Listener<E[K]>): void {
    const rest = (this.entries.get(event) ?? []).filter((entry) => entry.listener !== listener);
    if (rest.length) this.entries.set(event, rest);
    else this.entries.delete(event);
  }

  removeAllListeners(event?: keyof E): void {
    if (event === undefined) this.entries.clear();
    else this.entries.delete(event);
  }

  emit<K extends keyof E>(event: K, ...args: E[K]): void {
    for (const entry of this.entries.get(event) ?? []) {
      const listener = entry.listener as Listener<E[K]>;
      if (entry.once) this.off(event, listener);
      listener(...args);
    }
  }

  /** Lists are replaced, never changed, so a running `emit` keeps the one that it began with. */
  private add<K extends keyof E>(event: K, listener: Listener<E[K]>, once: boolean): void {
    const entries = this.entries.get(event) ?? [];
    if (entries.some((entry) => entry.listener === listener)) return;
    this.entries.set(event, [...entries, { listener, once }]);
  }
}

const isHeard = <E extends EventMap<E>, K extends keyof E>(emitter: SdkEventEmitter<E>, event: K): boolean =>
  emitter.getListeners(event).length > 0;

/** Appends the two callbacks. The types of `Question` say that they belong there. */
function ask<E extends EventMap<E>, K extends keyof E>(
  emitter: SdkEventEmitter<E>,
  event: K,
  args: ArgsOf<E[K]>,
  answer: (value: AnswerOf<E[K]>) => void,
  fail: (error: unknown) => void,
): void {
  emitter.emit(event, ...([...(args as unknown[]), answer, fail] as E[K]));
}

/**
 * Asks the owner and waits for the answer. A question that nobody hears ends at once with no
 * value: a connection may be closed before it has met the one who answers for it.
 */
export function emitAsPromise<E extends EventMap<E>, K extends keyof E>(
  emitter: SdkEventEmitter<E>,
  event: K,
  ...args: ArgsOf<E[K]>
): Promise<AnswerOf<E[K]>> {
  return new Promise((resolve, reject) => {
    if (isHeard(emitter, event)) ask(emitter, event, args, resolve, reject);
    else resolve(undefined as AnswerOf<E[K]>);
  });
}

/** The same for a question that may well have no listener; its callers reckon with no value. */
export const safeEmitAsPromise = <E extends EventMap<E>, K extends keyof E>(
  emitter: SdkEventEmitter<E>,
  event: K,
  ...args: ArgsOf<E[K]>
): Promise<AnswerOf<E[K]> | undefined> => emitAsPromise(emitter, event, ...args);

/** Asks the owner, who must answer before this returns. */
export function emitAsInvoker<E extends EventMap<E>, K extends keyof E>(
  emitter: SdkEventEmitter<E>,
  event: K,
  ...args: ArgsOf<E[K]>
): AnswerOf<E[K]> {
  let answer: AnswerOf<E[K]> | null = null;
  let refusal: { error: unknown } | undefined;
  ask(
    emitter,
    event,
    args,
    (value) => (answer = value ?? null),
    (error) => (refusal = { error }),
  );
  if (refusal) throw (refusal as { error: unknown }).error;
  if (answer === null) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'handler is not sync');
  return answer;
}

/** Null when nobody listens. */
export const safeEmitAsInvoker = <E extends EventMap<E>, K extends keyof E>(
  emitter: SdkEventEmitter<E>,
  event: K,
  ...args: ArgsOf<E[K]>
): AnswerOf<E[K]> | null => (isHeard(emitter, event) ? emitAsInvoker(emitter, event, ...args) : null);
