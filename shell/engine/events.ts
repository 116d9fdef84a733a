import { Emitter } from '../../src/base/emitter';
import { redact } from '../../src/base/redact';
import type { EngineListener } from '../../src/session-core/media/desktop/engine';
import type { EngineHost } from './host';
import { Result } from './codes';

/** They come many times a minute. */
const UNLOGGED = /Stats$|Indication$|^networkquality$/;

/** Lines that wait for a log file to be named. */
const MAX_BACKLOG = 200;

/** A log file. No token and no key is ever given to it; what comes from elsewhere is cleaned of them. */
export class EngineLog {
  private append?: (text: string) => void;
  private backlog: string[] = [];

  constructor(private readonly host: Pick<EngineHost, 'openLog'>) {}

  open(path: string): number {
    const append = this.host.openLog(path);
    if (!append) return Result.invalidArgument;
    this.append = append;
    if (this.backlog.length) append(this.backlog.splice(0).join(''));
    return Result.ok;
  }

  write(what: string, ...values: unknown[]): void {
    const details = values.map((value) => JSON.stringify(redact(value)));
    const line = `${[new Date().toISOString(), what, ...details].join(' ')}\n`;
    if (this.append) this.append(line);
    else this.backlog = [...this.backlog.slice(1 - MAX_BACKLOG), line];
  }
}

export type Tell = (event: string, ...values: unknown[]) => void;

/** The listeners of the engine or of one of its channels. */
export class Listeners {
  private readonly emitter = new Emitter<Record<string, unknown[]>>();

  constructor(protected readonly log: EngineLog) {}

  on(event: string, listener: EngineListener): void {
    this.emitter.on(event, listener as () => void);
  }

  off(event: string, listener: EngineListener): void {
    this.emitter.off(event, listener as () => void);
  }

  removeAllListeners(): void {
    this.emitter.removeAllListeners();
  }

  listenerCount(): number {
    return this.emitter.listenerCount();
  }

  /** An event never comes in the middle of the call that caused it. */
  protected readonly tell: Tell = (event, ...values) => {
    if (!UNLOGGED.test(event)) this.log.write(`event ${event}`, ...values);
    queueMicrotask(() => this.emitter.emit(event, ...values));
  };
}
