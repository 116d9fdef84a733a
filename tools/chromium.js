import { accessSync, constants } from 'node:fs';
import path from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

const isRunnable = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** The first of these programs on PATH. */
export function findProgram(names) {
  const folders = (process.env.PATH ?? '').split(path.delimiter).filter(Boolean);
  return folders.flatMap((folder) => names.map((name) => path.join(folder, name))).find(isRunnable);
}

/** The machine's own Chromium: the setting CHROMIUM, else the first one on PATH, else undefined. */
export function chromiumPath() {
  return process.env.CHROMIUM || findProgram(NAMES);
}

/** A moving picture and a beep in place of camera and microphone, a tab in place of the screen picker. */
export const FAKE_MEDIA = [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--auto-select-desktop-capture-source=Entire screen',
  '--autoplay-policy=no-user-gesture-required',
  // Closed networks refuse these, many at a time.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  // A machine with nothing but a loopback interface has no other candidates.
  '--allow-loopback-in-peer-connection',
];
