import { start, type Running } from '../main';
import { readSettings } from '../settings';
import { FREE_PORTS, temporaryFolder } from './services';

export interface Restartable {
  running: Running;
  /** On the same ports and the same files. `meanwhile` runs while nothing answers. */
  restart(meanwhile?: () => unknown): Promise<void>;
  close(): Promise<void>;
}

/** Services inside the test's own process that can be started anew. */
export async function startRestartable(env: Record<string, string> = {}): Promise<Restartable> {
  const { folder, remove } = temporaryFolder();
  const run = (ports: object) =>
    start(readSettings({ ...FREE_PORTS, DATA_DIR: folder, ...env, ...ports }, ['--test']));
  const services: Restartable = {
    running: await run({}),
    async restart(meanwhile) {
      const { port, cdnPort } = services.running.host.settings;
      await services.running.close();
      // This process keeps its connections for the next request, and must first learn that they are gone.
      await fetch(services.running.address).catch(() => {});
      await meanwhile?.();
      services.running = await run({ PORT: `${port}`, CDN_PORT: `${cdnPort}` });
    },
    async close() {
      await services.running.close();
      remove();
    },
  };
  return services;
}
