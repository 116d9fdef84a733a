import { httpBase, wsBase } from './scheme';

/**
 * Where the services are. The process that serves the page puts this record on the global object
 * (`/settings.js`); a host page, a worker or a test does the same before it loads the client.
 */
export interface LocalServices {
  host: string;
  port: number;
  cdnPort: number;
  reportPort: number;
  chunkPort: number;
  /** 32 characters. */
  appId: string;
  edgeDomain: string;
  /** Second domain of the edge hosts; without it all are below `edgeDomain`. */
  secondaryEdgeDomain?: string;
  /** Former hosts of converted decks. Slides that name one are fetched from the conversion CDN. */
  legacyConversionHosts?: string[];
  /** Domain of the chunk servers for logins in China; without it they are below `edgeDomain`, too. */
  chinaEdgeDomain?: string;
  /** Salt of the digest that signs log requests. */
  logSalt: string;
  /** Basic credential for the list of recordings. No script that we serve holds it; without it the user's token is sent. */
  restToken?: string;
  /** Where an embedded-browser client offers its log file; without it, beside the page. */
  bridgeLogBase?: string;
  /** Public half of the key that wraps media encryption secrets: SPKI, base64. */
  rsaPublicKey: string;
  /** Account at the default media relay, for answers that name a relay without one. */
  relayUser?: string;
  relayPassword?: string;
  /** The maker's public pages, without a slash at the end. */
  website?: string;
}

declare global {
  // eslint-disable-next-line no-var
  var LOCAL_SERVICES: Partial<LocalServices> | undefined;
}

const DEFAULTS: LocalServices = {
  host: 'localhost',
  port: 8300,
  cdnPort: 8301,
  reportPort: 6443,
  chunkPort: 9601,
  appId: '0123456789abcdef0123456789abcdef',
  edgeDomain: 'localhost',
  logSalt: 'local',
  rsaPublicKey: '',
  relayUser: 'test',
  relayPassword: '730862',
  website: 'https://orvana.example',
};

/** The raw record, read anew each time: tests change it between cases. */
export const localServices = (): LocalServices => ({ ...DEFAULTS, ...globalThis.LOCAL_SERVICES });

/** Every address that the client uses, by what it is for. Nothing else in the client names a host. */
export const hosts = {
  /** "name:port" of the main service, as the lists of hosts want it. */
  get main(): string {
    const s = localServices();
    return `${s.host}:${s.port}`;
  },
  /** Base address of the main service, without a slash at its end. */
  get origin(): string {
    return httpBase(hosts.main);
  },
  get socketOrigin(): string {
    return wsBase(hosts.main);
  },
  /** REST domain; "%region%" stands for the region's domain code. */
  get restDomainTemplate(): string {
    return `${hosts.origin}/%region%`;
  },
  /** REST domain of the test pages before a region is chosen. */
  get developmentRestDomain(): string {
    return `${hosts.origin}/cn`;
  },
  /** Host of the token request of the test home page; one for each region label. */
  get solutions(): Record<'CN' | 'AP' | 'NA' | 'EU', string> {
    const origin = hosts.origin;
    return { CN: origin, AP: origin, NA: origin, EU: origin };
  },
  get eventReport(): string {
    return hosts.origin;
  },
  get qualityReport(): string {
    return hosts.origin;
  },
  get logMonitoring(): string {
    return hosts.origin;
  },
  /** The object storage that takes logs. */
  get logStorage(): string {
    return hosts.origin;
  },
  get bridgeLog(): string {
    return `${localServices().bridgeLogBase ?? '.'}/orvanasdk.log`;
  },
  get uploadCallback(): string {
    return hosts.origin;
  },
  get recordPage(): string {
    return `${hosts.origin}/record.html`;
  },
  get messagingAccessPoint(): string {
    return `${hosts.origin}/rtm/access`;
  },
  get messagingReport(): string {
    return hosts.origin;
  },
  /** Base address of the chunk server that has this IPv4 address. */
  chunkServer(address: string, isAreaCN: boolean): string {
    const s = localServices();
    const domain = (isAreaCN && s.chinaEdgeDomain) || s.edgeDomain;
    return httpBase(`${address.replaceAll('.', '-')}.edge.${domain}:${s.chunkPort}`);
  },
  /** Host of the WebRTC client's event reports; the client appends ":" and `reportPort`. */
  get rtcReport(): string {
    return localServices().host;
  },
  get stun(): string {
    return localServices().host;
  },
  get whiteboard(): string[] {
    return [hosts.origin];
  },
  get whiteboardTelemetry(): string {
    return `${hosts.origin}/v2/report`;
  },
  /** Icons and sounds come from the service, never from the embedding page's origin. */
  get assets(): string {
    return hosts.origin;
  },
  /** Privacy policy and sign-up. */
  get website(): string {
    return localServices().website ?? hosts.origin;
  },
  get conversionCdn(): string {
    const s = localServices();
    return httpBase(`${s.host}:${s.cdnPort}`);
  },
};
