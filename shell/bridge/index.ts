/**
 * Runs in the window before the page's own scripts, and gives the page its media engine and a few named
 * globals. It has no more rights than the page: files and programs are the main process's.
 */
import { bytesFromBase64 } from '../../src/base/base64';
import type { ShellIpc } from '../../src/session-core/media/desktop/host';
import { OrvanaRtcEngine } from '../engine';
import type { EngineHost } from '../engine/host';
import { logPathsIn } from '../log-paths';
import type { LogName } from '../messages';
import { ShellLine } from './line';

const port = globalThis.shellPort!;
delete globalThis.shellPort;

const { platform } = port;
const line = new ShellLine(port);
const logsByPath = new Map<string, LogName>();

line.on('appPath', ([directory = '', videoSourceLogPath = '']) => {
  const { engine: logPath, archive: dstPath } = logPathsIn(directory, platform);
  logsByPath.set(logPath, 'engine').set(videoSourceLogPath, 'videoSource');
  const paths = { dstPath, logPath, videoSourceLogPath };
  Object.assign(globalThis, paths);
  for (const [name, value] of Object.entries(paths)) console.log(`window. ${name}`, value);
});

const host: EngineHost = {
  openLog(path) {
    const log = logsByPath.get(path);
    // A class goes on without its log.
    return log && ((text) => void line.ask('appendLog', log, text).catch(() => {}));
  },
  listSources: () => line.ask('listSources'),
  cpuUsage: () => line.ask('cpuUsage'),
};

const ipc: ShellIpc = {
  on: (channel, listener) => void line.on(channel, listener),
  once: (channel, listener) => void line.once(channel, listener),
  off: (channel, listener) => void line.off(channel, listener),
  send(channel) {
    if (channel === 'close') void line.ask('close');
  },
};

async function doGzip(): Promise<Uint8Array> {
  try {
    const archive = bytesFromBase64(await line.ask('zipLogs'));
    console.log('doGzip ', archive.length);
    return archive;
  } catch (error) {
    console.error('[doGzip] upload failured', error);
    throw error;
  }
}

Object.assign(globalThis, {
  isDesktopShell: true,
  rtcEngine: new OrvanaRtcEngine(host),
  ipc,
  os_platform: platform,
  isMacOS: () => platform === 'darwin',
  openPrivacyForCaptureScreen: () => void line.ask('openPrivacySettings'),
  doGzip,
});
