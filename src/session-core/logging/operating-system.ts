/** The first that fits holds: phones name the systems that they descend from as well. */
const SYSTEMS: [name: string, text: RegExp][] = [
  ['Windows', /Windows NT ([\d.]+)/],
  ['Android', /Android ?([\d.]*)/],
  ['iOS', /(?:iPhone|iPad|iPod).*? OS ([\d_]+)/],
  ['Mac OS', /Mac OS X ?([\d_.]*)/],
  ['Chromium OS', /CrOS \S+ ([\d.]+)/],
  ['Linux', /Linux/],
];

/** A user agent gives the number of the kernel, not of the product. */
const WINDOWS: Record<string, string> = { '6.1': '7', '6.2': '8', '6.3': '8.1', '10.0': '10' };

/** Empty texts for what the user agent doesn't tell. */
export function operatingSystem(userAgent: string): { name: string; version: string } {
  const [name = '', text] = SYSTEMS.find(([, text]) => text.test(userAgent)) ?? [];
  const version = text?.exec(userAgent)?.[1]?.replaceAll('_', '.') ?? '';
  return { name, version: (name === 'Windows' && WINDOWS[version]) || version };
}
