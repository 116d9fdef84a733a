const ID_LENGTH = 7;

/** `prefix` and that many random lower-case hexadecimal digits. */
export function randomId(length = ID_LENGTH, prefix = ''): string {
  const bytes = crypto.getRandomValues(new Uint8Array(Math.ceil(length / 2)));
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return prefix + digits.slice(0, length);
}

const seen = new Set<string>();

/** Runs `fn` only the first time that `key` comes up while the page lives. */
export function runOncePerKey(fn: () => void, key: string): void {
  if (seen.has(key)) return;
  seen.add(key);
  fn();
}

/** A text where the application gave its users names. */
export type Uid = number | string;
