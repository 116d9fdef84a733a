/** Each system with the texts that tell it in a user agent. The first row that fits holds. */
const SYSTEMS = {
  WIN_10: ['Windows 10', /Windows (10.0|NT 10.0)/],
  WIN_81: ['Windows 8.1', /Windows (8.1|NT 6.3)/],
  WIN_8: ['Windows 8', /Windows (8|NT 6.2)/],
  WIN_7: ['Windows 7', /Windows (7|NT 6.1)/],
  WIN_VISTA: ['Windows Vista', /Windows NT 6.0/],
  WIN_SERVER_2003: ['Windows Server 2003', /Windows NT 5.2/],
  WIN_XP: ['Windows XP', /Windows (NT 5.1|XP)/],
  WIN_2000: ['Windows 2000', /Windows (NT 5.0|2000)/],
  ANDROID: ['Android', /Android/],
  OPEN_BSD: ['Open BSD', /OpenBSD/],
  SUN_OS: ['Sun OS', /SunOS/],
  LINUX: ['Linux', /Linux|X11/],
  IOS: ['iOS', /iPhone|iPad|iPod/],
  MAC_OS_X: ['Mac OS X', /Mac OS X/],
  MAC_OS: ['Mac OS', /MacPPC|MacIntel|Mac_PowerPC|Macintosh/],
  QNX: ['QNX', /QNX/],
  UNIX: ['UNIX', /UNIX/],
  BEOS: ['BeOS', /BeOS/],
  OS_2: ['OS/2', /OS\/2/],
  SEARCH_BOT: ['Search Bot', /nuhk|Googlebot|Yammybot|Openbot|Slurp|MSNBot|Ask Jeeves\/Teoma|ia_archiver/],
} as const satisfies Record<string, readonly [name: string, texts: RegExp]>;

type SystemKey = keyof typeof SYSTEMS;
export type OsName = (typeof SYSTEMS)[SystemKey][0];
export const OsName = Object.fromEntries(Object.entries(SYSTEMS).map(([key, [name]]) => [key, name])) as {
  readonly [K in SystemKey]: (typeof SYSTEMS)[K][0];
};

/** As the user agents spell them. */
export const BrowserName = {
  CHROME: 'Chrome',
  FIREFOX: 'Firefox',
  SAFARI: 'Safari',
  EDGE: 'Edge',
  OPERA: 'OPR',
  QQ: 'QQBrowser',
  WECHAT: 'MicroMessenger',
} as const;

export interface BrowserInfo {
  name?: string;
  /** Major version. */
  version?: string;
  os?: OsName;
}

const pageUserAgent = (): string => globalThis.navigator?.userAgent ?? '';

/** Words that browsers add to the user agent of the engine they stand on; the last one holds. */
const BUILT_ON_ANOTHER = [/(qqbrowser)\/(\d+)/i, /(micromessenger)\/(\d+)/i, /(edge)\/(\d+)/i];

function nameAndVersion(userAgent: string): BrowserInfo {
  const first = /(opera|chrome|safari|firefox|msie|trident(?=\/))\/?\s*(\d+)/i.exec(userAgent);
  let [, name, version] = first ?? [];
  const opera = name === 'Chrome' && /\b(OPR)\/(\d+)/i.exec(userAgent);
  if (opera) [, name, version] = opera;
  if (name === 'Safari') version = /version\/(\d+)/i.exec(userAgent)?.[1] ?? version;
  for (const word of BUILT_ON_ANOTHER) {
    const found = word.exec(userAgent);
    if (found) [, name, version] = found;
  }
  if (/trident/i.test(userAgent)) return { name: 'IE', version: /\brv[ :]+(\d+)/.exec(userAgent)?.[1] };
  return { name, version };
}

export function getBrowserInfo(userAgent = pageUserAgent()): BrowserInfo {
  const system = Object.values(SYSTEMS).find(([, texts]) => texts.test(userAgent));
  return { ...nameAndVersion(userAgent), os: system?.[0] };
}

export const isChrome = (): boolean => getBrowserInfo().name === BrowserName.CHROME;
export const isFirefox = (): boolean => getBrowserInfo().name === BrowserName.FIREFOX;

/** Chromium under any name, with a window or without. The old Edge only claims to be one. */
export const isChromeEngine = (): boolean => /Chrom(e|ium)\/(?!.*\bEdge\/)/.test(pageUserAgent());
