import { logger } from './reporting/logger';

export type Unlock = () => void;

let lastLockId = 0;

/** A named lock: whoever asks first gets in first, and must call its unlock function once. */
export class PromiseMutex {
  private readonly tag: string;
  private locks = 0;
  /** Settles when everybody who asked so far has unlocked. */
  private tail: Promise<void> = Promise.resolve();

  constructor(name = '') {
    this.tag = `[lock-${name}-${++lastLockId}]`;
    logger.debug(`${this.tag} is created.`);
  }

  get isLocked(): boolean {
    return this.locks > 0;
  }

  lock(): Promise<Unlock> {
    this.locks++;
    logger.debug(`${this.tag} is locked, current queue ${this.locks}.`);
    const before = this.tail;
    const { promise, resolve } = deferred();
    this.tail = promise;
    return before.then(() => () => this.unlock(resolve));
  }

  private unlock(letNextIn: () => void): void {
    this.locks--;
    logger.debug(`${this.tag} is not locked, current queue ${this.locks}.`);
    letNextIn();
  }
}

function deferred(): { promise: Promise<void>; resolve: () => void } {
  let resolve = () => {};
  const promise = new Promise<void>((settle) => (resolve = settle));
  return { promise, resolve };
}
