import { LogDatabase } from './log-database';

const database = new LogDatabase();

addEventListener('message', ({ data }) => {
  // A row that can't be written is dropped: there is nobody to tell.
  database.keep(data).catch(() => {});
});
