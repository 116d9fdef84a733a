import { EduLogger } from '../../logging/logger';
import type { MediaService, MediaServiceConfig } from '../media-service';
import { listen } from './calls';
import type { NativeEngine } from './engine';
import { OrvanaDesktopRTCWrapper } from './index';

/** The page's side of the desktop shell's messages. */
export interface ShellIpc {
  on(channel: string, listener: (payload: string[]) => void): unknown;
  once(channel: string, listener: (payload: string[]) => void): unknown;
  off(channel: string, listener: (payload: string[]) => void): unknown;
  send(channel: string): void;
}

declare global {
  // eslint-disable-next-line no-var
  var ipc: ShellIpc | undefined;
}

/** The wrapper of a media service, joined up with the program around the page. */
export function createDesktopWrapper(
  { cefClient, desktopLogPath, orvanaSdk, appId, rtcArea }: MediaServiceConfig,
  service: Pick<MediaService, 'fire'>,
): OrvanaDesktopRTCWrapper {
  const OrvanaRtcEngine = orvanaSdk as NativeEngine;
  const config = { cefClient, ...desktopLogPath, OrvanaRtcEngine, appId, area: rtcArea };
  const wrapper = new OrvanaDesktopRTCWrapper(config);
  if (globalThis.ipc) followLogPaths(wrapper, globalThis.ipc);
  if (globalThis.orvanaBridge)
    wrapper.whileInClass(() =>
      listen(wrapper.client, {
        AudioDeviceStateChanged: (change: unknown) => service.fire('audio-device-changed', change),
        VideoDeviceStateChanged: (change: unknown) => service.fire('video-device-changed', change),
      }),
    );
  return wrapper;
}

/**
 * The shell tells where logs go when the page has loaded. As a rule that was before the class, and the
 * paths stand in the page's globals; a class that is launched while the page loads has to wait for them.
 */
function followLogPaths(wrapper: OrvanaDesktopRTCWrapper, ipc: ShellIpc): void {
  const persist = (logPath = '', videoSourceLogPath = ''): void => {
    EduLogger.info(`[media-service] set logPath: ${logPath}, ${videoSourceLogPath}`);
    wrapper.setAddonLogPath({ logPath, videoSourceLogPath });
    wrapper.enableLogPersist();
  };
  const takeGlobals = (): void =>
    persist(
      wrapper.logPath || globalThis.logPath,
      wrapper.videoSourceLogPath || globalThis.videoSourceLogPath,
    );
  const takeMessage = ([logPath, , videoSourceLogPath]: string[]): void => {
    Object.assign(globalThis, { logPath, videoSourceLogPath });
    persist(logPath, videoSourceLogPath);
  };
  takeGlobals();
  wrapper.whileInClass(() => {
    ipc.once('appPath', takeGlobals);
    ipc.once('initialize', takeMessage);
    return () => {
      ipc.off('appPath', takeGlobals);
      ipc.off('initialize', takeMessage);
    };
  });
}
