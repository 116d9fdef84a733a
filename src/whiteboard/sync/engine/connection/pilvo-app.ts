import type { BoardRegions } from '../../../../wire/board';
import type { RecordedSlice } from '../../../../wire/recordings';
import type { RecordingFetcher, ReplayRange } from '../replay/fetcher';
import type { Reconstructor, ReconstructorOptions } from '../replay/reconstructor';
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
      addressesOf: (region) => this.addressesOf(region, 'ws'),
    });
  }

  /** The code that replays is fetched only now: a class never needs it. */
  async createReconstructor(
    range: ReplayRange,
    options: Pick<ReconstructorOptions, 'logger' | 'libraryNodeFetcher' | 'callbacks'>,
  ): Promise<Reconstructor> {
    const [fetcher, replay] = await Promise.all([this.fetcherOf(range), import('../replay/reconstructor')]);
    const { enableAnimationFrame } = this.options;
    return replay.Reconstructor.create({ ...options, fetcher, enableAnimationFrame });
  }

  async searchSlices(range: ReplayRange): Promise<RecordedSlice[]> {
    const fetcher = await this.fetcherOf(range);
    return (await fetcher.searchSlices()).slices;
  }

  private async fetcherOf(range: ReplayRange): Promise<RecordingFetcher> {
    const [hosts, replay] = await Promise.all([
      this.addressesOf(range.region, 'api'),
      import('../replay/fetcher'),
    ]);
    return new replay.RecordingFetcher(range, hosts, this.options.urlInterrupter);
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
