import { StandardStatsFilter } from './standard-stats-filter';

type CallbackStats = (
  selector: null,
  success: (reports: RTCStatsReport) => void,
  failure: (error: unknown) => void,
) => void;

/** For browsers that give the standard reports to a callback. */
export class FallbackStatsFilter extends StandardStatsFilter {
  protected override read(): Promise<RTCStatsReport> {
    const getStats = this.pc.getStats.bind(this.pc) as unknown as CallbackStats;
    return new Promise((resolve, reject) => getStats(null, resolve, reject));
  }
}
