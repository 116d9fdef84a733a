import { VERSION } from '../../../webrtc-client/foundation/version';

/** The desktop shell brings an engine of its own. */
export function engineVersion(): string {
  return (globalThis.isDesktopShell && globalThis.rtcEngine?.getVersion().version) || VERSION;
}
