/** Takes secrets out of whatever is about to be logged. Every log line of the client passes here. */

const HIDDEN = '***';

const SECRET_NAME =
  /(token|ticket|secret|password|credential|signature|authorization|accesskey|accesskeyid|secretkey|presignedurl|callbackbody|channel_key|aes_salt|aessalt)$/i;

/*
 * These meet whatever people write, so none may look at the same characters again and again: a run of
 * backslashes is entered at its beginning only.
 */

/** `"rtcToken":"…"` in JSON that somebody logs as text, also when it was quoted once more. */
const SECRET_IN_JSON =
  /((?<!\\)\\*"[\w-]*(?:token|ticket|secret|password|credential|signature|authorization|accesskey|accesskeyid|secretkey|presignedurl|channel_key|aes_?salt)\\*"\s*:\s*\\*")[^"\\]*/gi;

/** `{key, mode}` is the media encryption record; a `key` elsewhere is an ordinary word. */
const ENCRYPTION_IN_JSON =
  /((?<!\\)\\*"key\\*"\s*:\s*\\*")[^"\\]*(?=\\*"\s*,\s*\\*"mode\\*")|(?<=\\*"mode\\*"\s*:\s*\d+\s*,\s*\\*"key\\*"\s*:\s*\\*")[^"\\]+/gi;

/** Parameters of signed addresses. */
const SECRET_IN_URL =
  /([?&][\w-]*(?:token|signature|secret|credential|accesskeyid|encryptionkey|key)=)[^&#\s"]*/gi;

const MAX_DEPTH = 12;

function redactText(text: string): string {
  if (text.length < 8) return text;
  return text
    .replace(SECRET_IN_JSON, `$1${HIDDEN}`)
    .replace(ENCRYPTION_IN_JSON, (_all, head?: string) => (head ?? '') + HIDDEN)
    .replace(SECRET_IN_URL, `$1${HIDDEN}`);
}

function isSecret(name: string, owner: object): boolean {
  return SECRET_NAME.test(name) || (name === 'key' && 'mode' in owner);
}

function copyOf(value: object, seen: Map<object, unknown>, depth: number): unknown {
  const known = seen.get(value);
  if (known) return known;
  if (depth > MAX_DEPTH) return '[…]';
  if (Array.isArray(value)) {
    const list: unknown[] = [];
    seen.set(value, list);
    for (const item of value) list.push(clean(item, seen, depth + 1));
    return list;
  }
  // Page objects, errors, buffers and the like carry no fields of ours.
  if (Object.prototype.toString.call(value) !== '[object Object]') return value;
  const record: Record<string, unknown> = {};
  seen.set(value, record);
  for (const [name, item] of Object.entries(value))
    record[name] = isSecret(name, value) && item ? HIDDEN : clean(item, seen, depth + 1);
  return record;
}

function clean(value: unknown, seen: Map<object, unknown>, depth: number): unknown {
  if (typeof value === 'string') return redactText(value);
  if (typeof value !== 'object' || value === null) return value;
  return copyOf(value, seen, depth);
}

/** A copy without secrets; the value itself is never changed. Never throws. */
export function redact(value: unknown): unknown {
  try {
    return clean(value, new Map(), 0);
  } catch {
    return '[unreadable]';
  }
}
