import { Emitter, type EventMap } from '../../base/emitter';
import type { Logger } from './logger';

/** For helpers that write their lines under their owner's name. */
export type Log = Pick<RtmComponent<object>, 'log' | 'info' | 'warn' | 'logError'>;

/** An emitter with a name, which stands before each of its log lines. */
export class RtmComponent<E extends EventMap<E>> extends Emitter<E> {
  constructor(
    protected readonly logger: Logger,
    readonly name: string,
  ) {
    super();
  }

  readonly removeListener = this.off;

  log(...values: unknown[]): void {
    this.logger.write('debug', this.name, values);
  }

  info(...values: unknown[]): void {
    this.logger.write('info', this.name, values);
  }

  warn(...values: unknown[]): void {
    this.logger.write('warn', this.name, values);
  }

  logError(...values: unknown[]): void {
    this.logger.write('error', this.name, values);
  }
}
