/*
 * Picks the path of a browser program by testing a fixed list of candidates for existence, and
 * starts nothing itself.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { chromiumPath } from '../../tools/chromium.js';

const MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
);
const WINDOWS = [
  'Google/Chrome/Application/chrome.exe',
  'Chromium/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
];

/**
 * The names are the outer loop: one browser is looked for in each folder before the next name's
 * turn. A folder that is undefined or empty adds no path.
 */
const below = (folders: (string | undefined)[], names: string[]): string[] =>
  names.flatMap((name) => folders.flatMap((folder) => (folder ? path.join(folder, name) : [])));

/** An installed Chromium, Chrome or Edge. The setting CHROMIUM names one that isn't found. */
export function browserProgram(): string | undefined {
  const { PATH = '', PROGRAMFILES, LOCALAPPDATA, 'PROGRAMFILES(X86)': programs32 } = process.env;
  const onWindows = below([PROGRAMFILES, programs32, LOCALAPPDATA], WINDOWS);
  const onLinux = below(PATH.split(path.delimiter), ['microsoft-edge']);
  // The list is searched only when chromiumPath gives null or undefined.
  return chromiumPath() ?? [...MAC, ...onWindows, ...onLinux].find((file) => existsSync(file));
}
