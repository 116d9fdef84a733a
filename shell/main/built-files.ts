import { readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** The build puts all of the shell's scripts into one folder. */
export const builtFile = (name: string): string =>
  path.join(path.dirname(fileURLToPath(import.meta.url)), name);

export const readBridgeScript = (): string => readFileSync(builtFile('bridge.js'), 'utf8');
