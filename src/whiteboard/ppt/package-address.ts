import { hosts } from '../../wire/settings';

/** Where a deck's files are, and the scheme for all that it names. */
export interface PackageAddress {
  url: string;
  /** None where the deck and our CDN, which has the preset shapes, don't use the same one. */
  scheme: string | undefined;
}

/** "pptx:" stands for the scheme of the conversion CDN there, and for https on any other host. */
export function packageAddress(host: string, path: string): PackageAddress {
  const cdn = new URL(hosts.conversionCdn);
  const protocol = host === cdn.host ? cdn.protocol : 'https:';
  return {
    url: `${protocol}//${host}${path}`,
    scheme: protocol === cdn.protocol ? protocol.slice(0, -1) : undefined,
  };
}
