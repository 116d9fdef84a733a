import { httpBase } from '../../../wire/scheme';
import { post } from '../http-client';
import { SdkParameters } from '../parameters';
import { VERSION } from '../version';
import { toJson } from './json';

const BATCH_LINES = 10;
/** Lines kept while nobody takes them: some minutes of a busy call. Older ones give way. */
const MAX_WAITING_LINES = 5000;
/** Ms between two accepted batches, so that a long list doesn't crowd out the call. */
const NEXT_BATCH_DELAY = 3000;
/** Ms before a refused batch is posted again: soon once, then at leisure. */
const FIRST_RETRY_DELAY = 200;
const RETRY_DELAY = 1000;

interface LogUploadItem {
  payload_str: string;
  log_level: number;
  log_item_id: number;
}

/**
 * Posts log lines in batches. One cycle runs at a time; a batch is kept until it is accepted.
 * Nothing in here may log: each line would bring the next one.
 */
export class LogUpload {
  proxyServer?: string;
  private started = false;
  private waiting: LogUploadItem[] = [];
  private batch: LogUploadItem[] = [];
  private nextId = 0;
  private failures = 0;
  private cycling = false;

  add(level: number, args: unknown[]): void {
    this.waiting.push({ payload_str: `${toJson(args)} `, log_level: level, log_item_id: this.nextId++ });
    if (this.waiting.length > MAX_WAITING_LINES) this.waiting.shift();
    this.wake();
  }

  clear(): void {
    this.waiting = [];
    this.batch = [];
  }

  start(): void {
    this.started = true;
    this.wake();
  }

  private wake(): void {
    if (!this.started || this.cycling) return;
    this.cycling = true;
    void this.cycle();
  }

  private async cycle(): Promise<void> {
    if (!this.batch.length) this.batch = this.waiting.splice(0, BATCH_LINES);
    if (!this.batch.length) {
      this.cycling = false;
      return;
    }
    const delay = await this.send(this.batch);
    setTimeout(() => void this.cycle(), delay);
  }

  /** Gives the wait before the next cycle. Never rejects. */
  private async send(batch: LogUploadItem[]): Promise<number> {
    try {
      const answer = await post(this.address(), { body: bodyOf(batch), responseType: 'text' });
      if (answer !== 'OK') throw new Error(`unexpected upload log response: ${String(answer)}`);
      this.batch = [];
      this.failures = 0;
      return NEXT_BATCH_DELAY;
    } catch {
      this.failures++;
      return this.failures < 2 ? FIRST_RETRY_DELAY : RETRY_DELAY;
    }
  }

  private address(): string {
    const host = SdkParameters.LOG_UPLOAD_SERVER;
    if (!this.proxyServer) return `${httpBase(host)}/upload/v1`;
    return `${httpBase(this.proxyServer)}/ls/?h=${host}&p=443&d=upload/v1`;
  }
}

const bodyOf = (batch: LogUploadItem[]): string =>
  JSON.stringify({
    sdk_version: VERSION,
    process_id: SdkParameters.PROCESS_ID,
    payload: JSON.stringify(batch),
  });
