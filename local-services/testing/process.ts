import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { FREE_PORTS, temporaryFolder } from './services';

const START = `
import { runnerImport } from 'vite';
const entry = ${JSON.stringify(path.resolve(import.meta.dirname, 'process-entry.ts'))};
await runnerImport(entry, { configFile: false, logLevel: 'error' });`;

export interface ServiceProcess {
  address: string;
  child: ChildProcess;
  /** What it has written to its error output by now. */
  complaints(): string;
  end(signal: NodeJS.Signals): Promise<void>;
}

/** Services in a process and a folder of their own. A test may kill, stop and continue the process. */
export async function startProcess(
  env: Record<string, string>,
  options = ['--test'],
): Promise<ServiceProcess> {
  const { folder, remove } = temporaryFolder();
  const child = spawn(process.execPath, ['--input-type=module', '--eval', START, '--', ...options], {
    env: { ...process.env, ...FREE_PORTS, DATA_DIR: folder, ...env },
    stdio: 'pipe',
  });
  let complaints = '';
  child.stderr.on('data', (text: Buffer) => {
    complaints += text.toString();
    process.stderr.write(text);
  });
  const exited = once(child, 'exit').then(remove);
  let output = '';
  const address = await new Promise<string>((resolve, reject) => {
    void exited.then(() => reject(new Error(`the services didn't start: ${output}`)));
    child.stdout.on('data', (text: Buffer) => {
      output += text.toString();
      const [, found] = /is open: +(\S+)/.exec(output) ?? [];
      if (found) resolve(found);
    });
  });
  return {
    address,
    child,
    complaints: () => complaints,
    async end(signal) {
      child.kill(signal);
      await exited;
    },
  };
}
