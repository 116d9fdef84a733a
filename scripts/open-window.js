/*
 * Takes the start address from the environment or from the local services, hands it to the desktop
 * program and waits until that ends. Services started on the way are closed afterwards, and then
 * the process exits.
 */
import path from 'node:path';
import { ROOT } from './prepare.js';

// Opens the built desktop program, and the local services unless they run already. The window's end is that of both.

/** Ms. Services on this machine answer at once, or aren't there. */
const ANSWER_PATIENCE = 2000;

process.chdir(ROOT);
const { runDesktop } = await import('../dist/shell/launch.js');
const { readSettings } = await import('../dist/services/settings.js');

const interrupted = new AbortController();
// Each handler serves once, so a second signal of the same kind ends the process at once.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => interrupted.abort());

/**
 * Set only if this process started the services; those found running are left open at the end.
 */
let services;
try {
  const DESKTOP_START_URL = process.env.DESKTOP_START_URL || (await addressOfServices());
  await runDesktop({
    env: { ...process.env, DESKTOP_START_URL },
    switches: process.argv.slice(2),
    electronFolder: path.join(ROOT, 'node_modules', 'electron'),
    signal: interrupted.signal,
  });
} catch (error) {
  console.error(`The desktop classroom can't run: ${error.message}`);
  process.exitCode = 1;
}
await services?.close().catch((error) => console.error(error.message));
process.exit();

async function addressOfServices() {
  const settings = readSettings(process.env);
  const address = `${settings.tls ? 'https' : 'http'}://${settings.publicHost}:${settings.port}`;
  if (await areAnswering(address)) return address;
  const { start } = await import('../dist/services/main.js');
  services = await start(settings);
  // Without a listener, an uncaught error would end this process and the services in it.
  process.on('uncaughtException', (error) => console.error('A fault; the class goes on:', error));
  console.log(`Others join in a browser at ${services.address}, for as long as the window is open.`);
  return services.address;
}

async function areAnswering(address) {
  try {
    const reply = await fetch(`${address}/settings.js`, { signal: AbortSignal.timeout(ANSWER_PATIENCE) });
    // Another program may hold the port, so an answer counts only if its text has this word.
    return (await reply.text()).includes('LOCAL_SERVICES');
  } catch {
    return false;
  }
}
