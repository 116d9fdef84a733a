const [QUOTE, BACKSLASH, LIST, LIST_END, RECORD, RECORD_END] = Buffer.from('"\\[]{}');

/** Looks at JSON before it is parsed: parsing a tower of brackets takes fifty times its size in memory. */
export function isNestedDeeper(json: Buffer, levels: number): boolean {
  let depth = 0;
  let isInText = false;
  for (let i = 0; i < json.length; i++) {
    const byte = json[i];
    if (byte === QUOTE) isInText = !isInText;
    else if (byte === BACKSLASH) i++;
    else if (isInText) continue;
    else if (byte === LIST_END || byte === RECORD_END) depth--;
    else if ((byte === LIST || byte === RECORD) && ++depth > levels) return true;
  }
  return false;
}
