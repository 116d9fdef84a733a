import type { NativeEngine } from '../session-core/media/desktop/engine';
import { BizLogger } from './biz-logger';

declare global {
  /** The desktop shell's native media engine. */
  // eslint-disable-next-line no-var
  var rtcEngine: NativeEngine | undefined;
}

/** The shell sets its flags before the page's scripts run, so this never changes. */
export const runtimePlatform: 'desktop' | 'web' =
  globalThis.isDesktopShell || globalThis.orvanaBridge ? 'desktop' : 'web';

BizLogger.info('CURRENT RUNTIME: ', runtimePlatform);
