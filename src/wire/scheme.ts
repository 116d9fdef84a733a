/**
 * Browsers treat loopback as a secure context, so a class on one machine needs no certificate.
 * `host` is a name or an address, with or without ":port".
 */
export const isLoopback = (host: string): boolean =>
  /^(localhost|127\.0\.0\.1|\[::1\]|.+\.localhost)$/i.test(host.replace(/:\d+$/, ''));

export const httpBase = (host: string): string => (isLoopback(host) ? 'http://' : 'https://') + host;

export const wsBase = (host: string): string => (isLoopback(host) ? 'ws://' : 'wss://') + host;
