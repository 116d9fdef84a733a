/*
 * Hands out the browser's media devices or throws an error that tells an insecure page from a
 * browser without support.
 */
import { ErrorCode, OrvanaRTCError } from '../../foundation';

const LOCAL_HOSTS = ['localhost', '127.0.0.1', '::1', '[::1]'];

export function isSecurePage(): boolean {
  // The browser's own verdict counts; the address is judged only where that flag is missing.
  if (typeof globalThis.isSecureContext === 'boolean') return globalThis.isSecureContext;
  const { protocol, hostname } = globalThis.location;
  return protocol === 'https:' || protocol === 'file:' || LOCAL_HOSTS.includes(hostname);
}

export const insecurePageError = () =>
  new OrvanaRTCError(
    ErrorCode.WEB_SECURITY_RESTRICT,
    'Your context is limited by web security, please try using https protocol or localhost.',
  );

/** The browser's devices. It hides them from insecure pages, which is what a developer meets first. */
export function mediaDevices(): MediaDevices {
  const devices = (globalThis.navigator as Partial<Navigator> | undefined)?.mediaDevices;
  if (devices) return devices;
  // Checked first, because an insecure page would otherwise be told that its browser lacks
  // support.
  if (!isSecurePage()) throw insecurePageError();
  throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'your browser does not support media devices');
}
