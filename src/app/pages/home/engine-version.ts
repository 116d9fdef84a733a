import { VERSION } from '../../../webrtc-client/foundation/version';

/** The desktop shell brings an engine of its own. */
export function engineVersion(): string {
  if (!globalThis.isDesktopShell) return VERSION;
  return (globalThis.rtcEngine as { getVersion(): { version: string } }).getVersion().version;
}
