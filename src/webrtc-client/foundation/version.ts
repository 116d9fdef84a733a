/** A pre-release's number becomes the fourth part of the version: reports sort by it. */
export function normalizeVersion(text: string): string {
  if (/\d+\.\d+\.\d+$/.test(text)) return text;
  const alpha = /(\d+\.\d+\.\d+)-alpha\.(\d+)/.exec(text);
  if (alpha) return `${alpha[1]}.${alpha[2]}`;
  const special = /(\d+\.\d+\.\d+)-special\.(\d+)/.exec(text);
  if (special) return `${special[1]}.${100 * (Number(special[2]) + 1)}`;
  return '4.0.0.999';
}

export const VERSION = normalizeVersion('4.5.0');
