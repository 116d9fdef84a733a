import { stop } from './prepare.js';

/**
 * Ends at an option that `command` doesn't take, before anything is installed or built. Settings are
 * environment variables, and whoever gives one as an option must not believe that it holds.
 */
export function checkOptions(command, isTaken) {
  // Without "--" before it, npm keeps an option for itself.
  const kept = process.env.npm_config_port ? ['--port'] : [];
  const refused = [...kept, ...process.argv.slice(2)].find((option) => !isTaken(option));
  if (refused === undefined) return;
  stop(
    `${command} doesn't take "${refused}". Settings are environment variables, as in: PORT=8400 ${command}\n` +
      'All of them are in docs/local-services.md.',
  );
}

export const isOptionOfServices = (option) => option === '--test';
