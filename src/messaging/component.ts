import { Emitter, type EventMap } from '../base/emitter';
import type { Logger } from './logger';

/** An emitter with a name, which stands before each of its log lines. */
export class RtmComponent<E extends EventMap<E>> extends Emitter<E> {
  constructor(
    protected readonly logger: Logger,
    readonly name: string,
  ) {
    super();
  }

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
