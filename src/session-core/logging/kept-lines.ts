import { LogDatabase } from './log-database';

/** The page's own connection to the kept log lines. */
export const logDatabase = new LogDatabase();

function lineOf(content: string): unknown {
  const parsed: unknown = JSON.parse(content);
  return Array.isArray(parsed) ? parsed[0] : parsed;
}

/** All lines as one text. `forget` deletes these and no others: the worker goes on storing meanwhile. */
export async function readKeptLines(): Promise<{ text: string; forget(): Promise<void> }> {
  const rows = await logDatabase.logs.toArray();
  const keys = rows.map(({ id }) => id!);
  return {
    text: rows.map(({ content }) => lineOf(content)).join('\n'),
    forget: () => logDatabase.logs.bulkDelete(keys),
  };
}
