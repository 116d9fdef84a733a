import { steadyNow } from '../../../base/steady-now';
import { httpBase } from '../../../wire/scheme';
import { localServices } from '../../../wire/settings';
import { postBinary, postJson } from '../http';
import { SdkParameters } from '../parameters';
import { toJson } from './json';
import { logger } from './logger';
import type { ReportItem } from './report-items';
import type { ReportSessions } from './sessions';

const BATCH_EVENTS = 20;
/** So many normal events don't wait for the timer. */
const FULL_BATCH = 10;
/** Ms that normal events may gather. */
const NORMAL_EVENT_PATIENCE = 5000;
const POST_TIMEOUT = 10_000;
/** Key events kept while no report service answers. Older ones give way. */
const MAX_KEY_EVENTS = 500;
/** Times of events remembered to keep them distinct; far more than can still be under way. */
const MAX_TIMES = 5000;

export interface EventBatch {
  msgType: 'EventMessages';
  /** Seconds. */
  sentTs: number;
  payloads: string[];
  vid?: number;
}

export const batchOf = (items: ReportItem[]): EventBatch => ({
  msgType: 'EventMessages',
  sentTs: Math.round(Date.now() / 1000),
  payloads: items.map(toJson),
});

/**
 * Key events go out one by one, normal ones in batches. A batch that no host takes returns to its
 * list and goes with a later one.
 */
export class EventQueue {
  proxyServer?: string;
  /** When set: full addresses in place of the first and of the second host. */
  url?: string;
  backupUrl?: string;
  private readonly keyEvents: ReportItem[] = [];
  private readonly normalEvents: ReportItem[] = [];
  private lastNormalBatch = steadyNow();
  private readonly times = new Set<number>();
  private latestTime = 0;

  constructor(private readonly sessions: ReportSessions) {}

  send(item: ReportItem, isKey: boolean): void {
    if (isKey) {
      this.keyEvents.push(item);
      this.sendItems(this.keyEvents, true);
      return;
    }
    this.normalEvents.push(item);
    if (this.normalEvents.length > SdkParameters.NORMAL_EVENT_QUEUE_CAPACITY) this.normalEvents.shift();
    if (this.normalEvents.length >= FULL_BATCH) this.sendItems(this.normalEvents, false);
  }

  flush(): void {
    if (this.keyEvents.length) this.sendItems(this.keyEvents, true);
    const isDue = steadyNow() - this.lastNormalBatch >= NORMAL_EVENT_PATIENCE;
    if (this.normalEvents.length && isDue) this.sendItems(this.normalEvents, false);
  }

  /** Two tries, the second at the backup host. `raw` bodies are a plug-in's own. */
  async post(body: EventBatch | Blob | BufferSource, raw = false): Promise<void> {
    const path = raw ? '/events/proto-raws' : '/events/messages';
    const send = (url: string): Promise<unknown> =>
      raw
        ? postBinary(url, { data: body as Blob | BufferSource, timeout: POST_TIMEOUT })
        : postJson(url, { data: body, timeout: POST_TIMEOUT });
    try {
      await send(this.url ?? this.addressAt(SdkParameters.EVENT_REPORT_DOMAIN, path));
    } catch {
      await send(this.backupUrl ?? this.addressAt(SdkParameters.EVENT_REPORT_BACKUP_DOMAIN, path));
    }
  }

  private addressAt(host: string, path: string): string {
    const { reportPort } = localServices();
    if (this.proxyServer) return `${httpBase(this.proxyServer)}/rs/?h=${host}&p=${reportPort}&d=${path}`;
    return `${httpBase(host)}:${reportPort}${path}`;
  }

  /** Takes one batch off the list, which may be a plug-in's own, and posts it. */
  sendItems(list: ReportItem[], isKey: boolean): void {
    const items = list.splice(0, BATCH_EVENTS);
    if (!items.length) return;
    for (const { data } of items) data.lts = this.distinctTime(Number(data.lts));
    if (!isKey) this.lastNormalBatch = steadyNow();
    const batch = { ...batchOf(items), vid: this.sessions.vidOf(items[0]?.data.sid) };
    this.post(batch).catch(() => this.takeBack(items, isKey));
  }

  private takeBack(items: ReportItem[], isKey: boolean): void {
    const list = isKey ? this.keyEvents : this.normalEvents;
    list.push(...items);
    const surplus = list.length - (isKey ? MAX_KEY_EVENTS : SdkParameters.NORMAL_EVENT_QUEUE_CAPACITY);
    if (surplus <= 0) return;
    list.splice(0, surplus);
    if (!isKey) logger.warning('report: drop normal events');
  }

  /** The report service tells events apart by their time. */
  private distinctTime(wanted: number): number {
    const time = this.times.has(wanted) ? this.latestTime + 1 : wanted;
    this.times.add(time);
    this.latestTime = Math.max(this.latestTime, time);
    if (this.times.size > MAX_TIMES) this.times.delete(this.times.values().next().value ?? 0);
    return time;
  }
}
