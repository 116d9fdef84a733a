/*
 * Builds the live rooms and replays of one application from one set of options. Both paths get
 * their hosts through the same `FetcherFactory`: a live room asks it for socket addresses when it
 * connects, a replay for an API fetcher as soon as it is created. The replay modules are imported
 * as types here and loaded at run time on demand.
 */
import type { RecordedSlice } from '../../../../wire/recordings';
import type { RecordingFetcher, ReplayRange } from '../replay/fetcher';
import type { Reconstructor, ReconstructorOptions } from '../replay/reconstructor';
import { ImageFactory } from '../toolkit/index';
import { FetcherFactory, type FetcherFactoryOptions } from './fetcher-factory';
import type { NetState } from './net-state';
import { VennorImplement } from './vennor';
import type { VennorOptions } from './vennor-options';
import type { ReconnectionOptions } from './web-socket-session';

export interface PilvoAppOptions extends FetcherFactoryOptions {
  clientVersion: string;
  netState: NetState;
  enableAnimationFrame: boolean;
  reconnectionOptions?: ReconnectionOptions;
}

/** What all rooms of one application share of the sync engine. */
export class PilvoApp {
  private readonly imageFactory = new ImageFactory();
  private readonly fetcherFactory: FetcherFactory;

  constructor(private readonly options: PilvoAppOptions) {
    this.fetcherFactory = new FetcherFactory(options);
  }

  createVennor(
    options: Pick<VennorOptions, 'logger' | 'userPayload' | 'libraryNodeFetcher' | 'callbacks'>,
  ): VennorImplement {
    const { clientVersion, netState, enableAnimationFrame, reconnectionOptions } = this.options;
    // The caller's options are spread first, so the application's own values win over equal keys.
    // The room comes back in its `Ready` phase and opens no line until `connect` is called.
    return new VennorImplement({
      ...options,
      clientVersion,
      netState,
      enableAnimationFrame,
      reconnectionOptions,
      imageFactory: this.imageFactory,
      fetcherFactory: this.fetcherFactory,
    });
  }

  /** The code that replays is fetched only now: a class never needs it. */
  async createReconstructor(
    range: ReplayRange,
    options: Pick<ReconstructorOptions, 'logger' | 'libraryNodeFetcher' | 'callbacks'>,
  ): Promise<Reconstructor> {
    // Both loads run side by side; if either fails, the whole call rejects and no reconstructor is
    // made.
    const [fetcher, replay] = await Promise.all([this.fetcherOf(range), import('../replay/reconstructor')]);
    const { enableAnimationFrame } = this.options;
    return replay.Reconstructor.create({ ...options, fetcher, enableAnimationFrame });
  }

  async searchSlices(range: ReplayRange): Promise<RecordedSlice[]> {
    const fetcher = await this.fetcherOf(range);
    return (await fetcher.searchSlices()).slices;
  }

  /**
   * Looks up the hosts of the range's own region, which may differ from that of a live room.
   */
  private async fetcherOf(range: ReplayRange): Promise<RecordingFetcher> {
    const [fetcher, replay] = await Promise.all([
      this.fetcherFactory.create(range.region),
      import('../replay/fetcher'),
    ]);
    return new replay.RecordingFetcher(range, fetcher);
  }
}
