/**
 * The key of an extension app, in paths and below the room property `extApps`: one key for one
 * identifier, never with a dot (dots separate levels of properties), never `__proto__`.
 */
export const appKey = (identifier: string): string =>
  identifier.replace(/[^A-Za-z0-9-]/g, (c) => `_${c.charCodeAt(0).toString(16).padStart(4, '0')}`);
