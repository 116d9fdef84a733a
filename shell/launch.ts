import { spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { browserProgram } from './chromium/program';
import { ChromiumRuntime } from './chromium/runtime';
import { electronProgram } from './electron/program';
import { MainProcess } from './main';
import { builtFile, readBridgeScript } from './main/built-files';
import { readShellSettings } from './main/settings';

export interface Launch {
  env: Record<string, string | undefined>;
  /** For the runtime's program. */
  switches: string[];
  /** Of the npm package. */
  electronFolder: string;
  /** Closes the window from outside. */
  signal: AbortSignal;
}

/** Opens the classroom's window on the best runtime there is. Resolves when it is closed. */
export async function runDesktop(launch: Launch): Promise<void> {
  const { DESKTOP_RUNTIME: wanted } = launch.env;
  if (wanted && wanted !== 'chromium') throw new Error('DESKTOP_RUNTIME is "chromium" or not set');
  readShellSettings(launch.env);
  const electron = wanted ? undefined : await electronProgram(launch.electronFolder, launch.signal);
  if (launch.signal.aborted) return;
  if (electron) return runElectron(electron, launch);
  const browser = browserProgram();
  if (!browser)
    throw new Error('neither Electron nor Chromium, Chrome or Edge is here; CHROMIUM can name one');
  if (!wanted)
    console.log(`Electron's program can't be had: the window is one of ${browser}, without a menu.`);
  return runChromium(browser, launch);
}

/** Neither program runs as root with its sandbox. */
const switchesOf = ({ switches }: Launch): string[] =>
  process.getuid?.() === 0 ? ['--no-sandbox', '--test-type', ...switches] : switches;

async function runElectron(program: string, launch: Launch): Promise<void> {
  // Editors that are built on Electron leave this to their terminals, and it would start as plain Node.
  const { ELECTRON_RUN_AS_NODE: _inherited, ...env } = launch.env;
  const child = spawn(program, [builtFile('electron.js'), ...switchesOf(launch)], { env, stdio: 'inherit' });
  launch.signal.addEventListener('abort', () => child.kill());
  const [code, signal] = (await once(child, 'exit')) as [number | null, string | null];
  if (code !== 0 && !launch.signal.aborted)
    throw new Error(`Electron ended with ${code ?? signal}; try DESKTOP_RUNTIME=chromium`);
}

async function runChromium(program: string, launch: Launch): Promise<void> {
  const { env, signal } = launch;
  const logsDirectory = path.resolve(env.DATA_DIR || 'data', 'desktop');
  const runtime = new ChromiumRuntime({ program, logsDirectory, switches: switchesOf(launch) });
  const ended = new Promise<void>((resolve) => runtime.once('ended', resolve));
  signal.addEventListener('abort', () => runtime.quit());
  try {
    await new MainProcess(runtime, readShellSettings(env), readBridgeScript()).start();
  } catch (error) {
    runtime.quit();
    throw error;
  } finally {
    await ended;
  }
}
