import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createHost } from '../local-services/host';
import { readSettings } from '../local-services/settings';
import type { Person } from '../local-services/testing/person';
import { FREE_PORTS, temporaryFolder } from '../local-services/testing/services';

const SERVICES = `
  import { start } from './dist/services/main.js';
  import { readSettings } from './dist/services/settings.js';
  const { address } = await start(readSettings(process.env));
  console.log(address);
`;

export interface BuiltServices {
  pid: number;
  services: Person['services'];
}

/** The services as `npm start` runs them, in a process of their own: the people's work isn't measured with it. */
export async function withBuiltServices<T>(
  settings: Record<string, string>,
  measure: (built: BuiltServices) => Promise<T>,
): Promise<T> {
  const { folder, remove } = temporaryFolder();
  const env = { ...FREE_PORTS, DATA_DIR: folder, ...settings };
  const child = spawn(process.execPath, ['--input-type=module', '-e', SERVICES], {
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const exited = once(child, 'exit');
  try {
    const [line] = (await once(child.stdout, 'data')) as [Buffer];
    const services = { address: line.toString().trim(), host: createHost(readSettings(env)) };
    return await measure({ pid: child.pid!, services });
  } finally {
    child.kill();
    await exited;
    remove();
  }
}
