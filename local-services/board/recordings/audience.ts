import { existsSync } from 'node:fs';
import path from 'node:path';
import { readIfThere, replaceFile } from '../../data-folder';

/** Who has been at a board, and who was put out. A class forgets both when it closes; its recording mustn't. */
type Standing = 'admitted' | 'removed';

const fileIn = (folder: string): string => path.join(folder, 'audience.json');

/** As pairs: a user may be called "__proto__". */
const read = (folder: string): Map<string, Standing> =>
  new Map(JSON.parse(String(readIfThere(fileIn(folder)) ?? '[]')) as [string, Standing][]);

export const standingOf = (folder: string, user: string): Standing | undefined => read(folder).get(user);

export function noteStanding(folder: string, user: string, standing: Standing): void {
  const audience = read(folder);
  if (audience.get(user) === standing || !existsSync(folder)) return;
  replaceFile(fileIn(folder), JSON.stringify([...audience.set(user, standing)]));
}
