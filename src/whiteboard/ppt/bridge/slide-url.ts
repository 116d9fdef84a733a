import { hosts, localServices } from '../../../wire/settings';

/** Any member may have written the text: each letter must be looked at only once, however many there are. */
const SLIDE_PATH = /(?<![\da-z-])[\da-z-]+\/\d+\.(slide|xml)\/?$/i;
const SUFFIX = /\.(slide|xml)\/?$/i;

/** One slide of one deck; the index counts from 0. */
export interface SlideId {
  readonly uuid: string;
  readonly index: number;
}

export const isSameSlide = (a: SlideId, b: SlideId | undefined): boolean =>
  a.uuid === b?.uuid && a.index === b.index;

/** Rooms keep their scenes longer than a conversion service keeps its name. */
const currentHost = (host: string): string =>
  localServices().legacyConversionHosts?.includes(host) ? new URL(hosts.conversionCdn).host : host;

/** Not every browser finds host and path under a protocol that it doesn't know. */
function partsOf(text: string): { host: string; pathname: string } | undefined {
  const [, host, pathname] = /^pptx:\/\/([^/?#]+)([^?#]*)/i.exec(text) ?? [];
  return host === undefined || pathname === undefined ? undefined : { host, pathname };
}

/** "pptx://host/prefix/dynamicConvert/deck/3.slide", taken apart. */
export class SlideUrl implements SlideId {
  readonly host: string;
  readonly uuid: string;
  readonly index: number;
  /** What stands before "dynamicConvert", with its slashes. */
  readonly customPath: string;

  /** Nothing for any other address. */
  static parse(text: string): SlideUrl | undefined {
    const parts = partsOf(text);
    return parts && SLIDE_PATH.test(parts.pathname) ? new SlideUrl(text, parts) : undefined;
  }

  constructor(
    readonly slideUrl: string,
    { host, pathname } = partsOf(slideUrl) ?? new URL(slideUrl),
  ) {
    const path = pathname.replace(SUFFIX, '');
    const segments = path.split('/');
    if (segments.length < 3) throw new Error(`invalid slide path ${path}`);
    const number = Number.parseInt(segments.at(-1)!, 10);
    if (Number.isNaN(number)) throw new Error(`invalid slide index ${JSON.stringify(segments.at(-1))}`);
    this.host = currentHost(host);
    this.uuid = segments.at(-2)!;
    this.index = number - 1;
    this.customPath = `${segments.slice(0, -3).join('/')}/`;
  }

  get directoryPath(): string {
    return `${this.customPath}dynamicConvert/`;
  }
}
