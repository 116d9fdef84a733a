/*
 * Runs the services as a process of their own, makes them throw outside any request, and checks
 * that they still answer.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { startProcess } from './testing/process';

it('goes on with its classes after a fault, also when its terminal was closed', async () => {
  const fault = encodeURIComponent(`process.on('SIGUSR2', () => { throw new Error('a fault'); })`);
  const services = await startProcess({ NODE_OPTIONS: `--import=data:text/javascript,${fault}` });
  const { address, child } = services;
  // With the reading ends gone, reporting the fault fails as well, and that must not stop the
  // process either.
  child.stdout!.destroy();
  child.stderr!.destroy();
  child.kill('SIGUSR2');
  await sleep(500);
  const reply = fetch(`${address}/settings.js`, { signal: AbortSignal.timeout(5000) });
  await expect(reply.finally(() => services.end('SIGKILL'))).resolves.toMatchObject({ status: 200 });
}, 30_000);
