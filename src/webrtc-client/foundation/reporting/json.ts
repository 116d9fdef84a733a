/** Errors have no fields that JSON would show. */
const readable = (_key: string, value: unknown): unknown => (value instanceof Error ? String(value) : value);

/** JSON for logs and reports. What has no JSON form, say a page element, is named instead of failing. */
export function toJson(value: unknown): string {
  try {
    return JSON.stringify(value, readable) ?? 'null';
  } catch {
    return JSON.stringify(Array.isArray(value) ? value.map(String) : String(value));
  }
}
