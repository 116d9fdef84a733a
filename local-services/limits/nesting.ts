const [QUOTE, BACKSLASH, COMMA, LIST, LIST_END, RECORD, RECORD_END] = Buffer.from('"\\,[]{}');

/**
 * Of a request. What is nested by the thousand can be read but never written again. An answer of each student in a
 * hall, with a few fields, takes a quarter of the values.
 */
const MOST = { levels: 50, values: 20_000 };

/**
 * Looks at JSON before it is parsed. That takes fifty times its size in memory for a tower of brackets, and a
 * hundred times as long for a crowd of small values as for one long text.
 */
export function isTangled(json: Buffer, most = MOST): boolean {
  let depth = 0;
  let values = 0;
  let isInText = false;
  for (let i = 0; i < json.length; i++) {
    const byte = json[i];
    if (byte === QUOTE) isInText = !isInText;
    else if (byte === BACKSLASH) i++;
    else if (isInText) continue;
    else if (byte === LIST_END || byte === RECORD_END) depth--;
    else if (byte === COMMA || byte === LIST || byte === RECORD) {
      if (byte !== COMMA) depth++;
      if (++values > most.values || depth > most.levels) return true;
    }
  }
  return false;
}
