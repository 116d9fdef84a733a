import type { RequestListener } from 'node:http';
import { start, type Running } from './main';
import { readSettings, SettingError, type Settings } from './settings';

/** What the person at the terminal should do about an error; null when it is a fault of ours. */
function advice(error: unknown, port: number | undefined): string | null {
  if (error instanceof SettingError) return error.message;
  switch ((error as NodeJS.ErrnoException).code) {
    case 'EADDRINUSE':
      return `Port ${port} is taken. Stop what uses it, or choose another: PORT=8400 npm start`;
    case 'EACCES':
    case 'EROFS':
      return `Not allowed: ${(error as Error).message}. Choose another PORT or DATA_DIR`;
    case 'ENOSPC':
      return 'The disk is full. Make room, or set DATA_DIR to a folder on another disk';
    default:
      return null;
  }
}

/**
 * Nobody restarts this process, and a class is in it: a fault in one connection is told and the
 * others go on. What must be kept is on disk before it is confirmed.
 */
function surviveFaults(): void {
  process.on('uncaughtException', (error) => console.error('A fault; the class goes on:', error));
  // Told to a closed terminal, it would be the next fault, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}

const HOME_PAGE = `To be two people at once, open it in two browser profiles (or one private window),
  enter the same room name and class type, and be teacher in one and student in the other.
  A class ends after 30 minutes; for the next one, take another room name.`;
const OWN_PAGE = 'With OPEN_TOKENS=off, people enter from your own page, with tokens that your server signs.';

/** Runs the services until Ctrl+C. */
export async function run(
  env = process.env,
  options = process.argv.slice(2),
  page?: RequestListener,
): Promise<Running | null> {
  let settings: Settings | undefined;
  try {
    settings = readSettings(env, options);
    const running = await start(settings, page);
    surviveFaults();
    let stopping = false;
    for (const signal of ['SIGINT', 'SIGTERM'] as const)
      process.on(signal, () => {
        if (stopping) process.exit(1);
        stopping = true;
        void running.close().finally(() => process.exit(0));
      });
    console.log(`
  The classroom is open:  ${running.address}

  ${settings.openTokens ? HOME_PAGE : OWN_PAGE}
  Ctrl+C ends everything.
`);
    return running;
  } catch (error) {
    const line = advice(error, settings?.port);
    console.error(line ?? error);
    process.exitCode = 1;
    return null;
  }
}
