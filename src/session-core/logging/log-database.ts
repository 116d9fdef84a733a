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

const announce = (step: 1 | 2): void =>
  console.log(`时间: ${dayjs().format('YYYY-MM-DD HH:mm:sss')}, ${NAME} database: ${step}`);

/** Console lines wait here until a log upload takes them. The page and the log worker hold one each. */
export class LogDatabase extends Dexie {
  readonly logs: Table<LogRow, number>;

  constructor() {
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
