import dayjs from 'dayjs';
import Dexie, { type Table } from 'dexie';
import type { LogWorkerMessage } from './log-thread';

export interface LogRow {
  /** Counts up in the order of storing. */
  id?: number;
  /** JSON text of a list that holds the one line. */
  content: string;
  /** In ms. */
  created_at: number;
  timestamp: string;
}

const NAME = 'OrvanaEduLogger';

/** Bytes. A class writes 0.1 to 1.4 MB a minute, and nothing but an upload takes any out. */
const KEPT_BYTES = 20_000_000;

/** Old rows go when this share of the limit has come anew, not with every line. */
const COUNT_AFTER = 0.05;

const BATCH_ROWS = 1000;

const encoder = new TextEncoder();
const bytesOf = (text: string): number => encoder.encode(text).length;

const announce = (step: 1 | 2): void =>
  console.log(`时间: ${dayjs().format('YYYY-MM-DD HH:mm:sss')}, ${NAME} database: ${step}`);

/** Console lines wait here until a log upload takes them. The page and the log worker hold one each. */
export class LogDatabase extends Dexie {
  readonly logs: Table<LogRow, number>;

  /** What earlier visits left is counted with the first line. */
  private uncounted = Infinity;
  /** Of the rows up to `lastCounted`, oldest first. */
  private readonly sizes: { id: number; bytes: number }[] = [];
  private lastCounted = 0;
  private trimming = Promise.resolve();

  constructor(private readonly keptBytes = KEPT_BYTES) {
    super(NAME);
    announce(1);
    this.version(1).stores({ logs: '++id, content, created_at' });
    announce(2);
    this.logs = this.table('logs');
  }

  /** Anything but a log line is ignored. */
  async keep(message: Partial<LogWorkerMessage> | undefined): Promise<void> {
    if (message?.type !== 'log' || message.data === undefined) return;
    const now = new Date();
    await this.logs.add({ content: message.data, created_at: now.getTime(), timestamp: now.toString() });
    this.uncounted += bytesOf(message.data);
    if (this.uncounted < this.keptBytes * COUNT_AFTER) return;
    this.uncounted = 0;
    const trim = () => this.dropOldest();
    await (this.trimming = this.trimming.then(trim, trim));
  }

  /** Rows that an upload has taken still stand in `sizes`. They are the oldest, so they give way first. */
  private async dropOldest(): Promise<void> {
    await this.countNewRows();
    let bytes = 0;
    const last = this.sizes.findLastIndex((size) => (bytes += size.bytes) > this.keptBytes);
    const newestToGo = this.sizes.splice(0, last + 1).at(-1);
    if (newestToGo) await this.logs.where('id').belowOrEqual(newestToGo.id).delete();
  }

  /** Reads them from the database: other tabs write there too. Writers wait for one batch at most. */
  private async countNewRows(): Promise<void> {
    let rows: LogRow[];
    do {
      rows = await this.logs.where('id').above(this.lastCounted).limit(BATCH_ROWS).toArray();
      for (const { id, content } of rows) this.sizes.push({ id: id!, bytes: bytesOf(content) });
      this.lastCounted = rows.at(-1)?.id ?? this.lastCounted;
    } while (rows.length === BATCH_ROWS);
  }

  readAndDeleteBy(ts: number): Promise<LogRow[][]> {
    return this.resetByKeys(ts);
  }

  /** Takes out the rows stored up to that time: one list for each table. All or none. */
  resetByKeys(ts: number): Promise<LogRow[][]> {
    return this.transaction('rw!', this.tables, () =>
      Promise.all(
        this.tables.map(async (table: Table<LogRow, number>) => {
          const old = table.where('created_at').belowOrEqual(ts);
          const [rows, keys] = [await old.toArray(), await old.primaryKeys()];
          await table.bulkDelete(keys);
          return rows;
        }),
      ),
    );
  }
}
