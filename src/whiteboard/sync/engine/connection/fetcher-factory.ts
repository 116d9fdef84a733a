import type { BoardRegions } from '../../../../wire/board';
import { getPilvoAppConfigs } from './app-configs';
import { PilvoFetcher, type Convert } from './fetcher';

export interface FetcherFactoryOptions {
  appIdentifier: string;
  /** Where to ask for the service's regions, to be tried in turn. */
  hosts: readonly string[];
  /** Asked when none of those answers. */
  shuntApiHosts?: readonly string[];
  urlInterrupter?: Convert;
  /** May rewrite what the service says of its regions. */
  configsInterrupter?(configs: BoardRegions): BoardRegions;
  onSetupFailed?(error: unknown): void;
}

/** Knows where the service stands for one application. A region that it doesn't have is the default one. */
export class FetcherFactory {
  constructor(private readonly options: FetcherFactoryOptions) {}

  async create(region: string): Promise<PilvoFetcher> {
    return new PilvoFetcher(await this.addressesOf(region, 'api'), this.options.urlInterrupter);
  }

  socketAddressesOf(region: string): Promise<readonly string[]> {
    return this.addressesOf(region, 'ws');
  }

  private async addressesOf(region: string, kind: 'ws' | 'api'): Promise<readonly string[]> {
    const {
      appIdentifier,
      hosts,
      shuntApiHosts = [],
      urlInterrupter,
      configsInterrupter,
      onSetupFailed,
    } = this.options;
    try {
      const fetched = await getPilvoAppConfigs(appIdentifier, [...hosts, ...shuntApiHosts], urlInterrupter);
      const configs = configsInterrupter?.(fetched) ?? fetched;
      const found = configs.regions[region] ?? configs.regions[configs.default];
      if (!found?.[kind].length) throw new Error(`no whiteboard service for region ${region}`);
      return found[kind];
    } catch (error) {
      onSetupFailed?.(error);
      throw error;
    }
  }
}
