import type { BoardRegions } from '../../../../wire/board';
import { getPilvoAppConfigs } from './app-configs';
import type { NetState } from './net-state';
import { VennorImplement } from './vennor';
import type { VennorOptions } from './vennor-options';
import type { ReconnectionOptions } from './web-socket-session';

export interface PilvoAppOptions {
  appIdentifier: string;
  clientVersion: string;
  /** Where to ask for the service's regions, to be tried in turn. */
  hosts: readonly string[];
  /** Asked when none of those answers. */
  shuntApiHosts?: readonly string[];
  netState: NetState;
  enableAnimationFrame: boolean;
  reconnectionOptions?: ReconnectionOptions;
  /** Turns an address into the one to fetch. */
  urlInterrupter?(url: string): string;
  /** May rewrite what the service says of its regions. */
  configsInterrupter?(configs: BoardRegions): BoardRegions;
  onSetupFailed?(error: unknown): void;
}

/** What all rooms of one application share of the sync engine. */
export class PilvoApp {
  constructor(private readonly options: PilvoAppOptions) {}

  createVennor(
    options: Pick<VennorOptions, 'logger' | 'userPayload' | 'libraryNodeFetcher' | 'callbacks'>,
  ): VennorImplement {
    const { clientVersion, netState, enableAnimationFrame, reconnectionOptions } = this.options;
    return new VennorImplement({
      ...options,
      clientVersion,
      netState,
      enableAnimationFrame,
      reconnectionOptions,
      addressesOf: (region) => this.socketAddressesOf(region),
    });
  }

  private async socketAddressesOf(region: string): Promise<readonly string[]> {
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
      if (!found?.ws.length) throw new Error(`no whiteboard service for region ${region}`);
      return found.ws;
    } catch (error) {
      onSetupFailed?.(error);
      throw error;
    }
  }
}
