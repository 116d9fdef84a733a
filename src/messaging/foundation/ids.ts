/**
 * Users and channels carry the names that the host page gives them, so every visible ASCII character
 * is fine and no length is too short or too long.
 */
export const isValidId = (id: unknown): id is string => typeof id === 'string' && /^[!-~]+$/.test(id);

/** Tells one login from every other of the same user. Never 0, which stands for "none". */
export function newInstanceId(): bigint {
  const [id] = crypto.getRandomValues(new BigUint64Array(1));
  return id || 1n;
}
