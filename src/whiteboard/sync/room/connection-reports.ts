import { steadyNow } from '../../../base/steady-now';
import {
  RoomRepoter,
  type ConnectionStatistics,
  type QualityCommitters,
  type VennorCallbacks,
} from '../engine/index';

/** Says how a room's connections began, how they ended and how quick they are. */
export class ConnectionReports {
  private readonly repoter: RoomRepoter | undefined;
  private joiningSince = 0;
  /** 0 while there is a line. */
  private reconnectingSince = 0;

  constructor(committers: QualityCommitters | undefined) {
    this.repoter = committers && new RoomRepoter(committers);
  }

  /** Nobody measures what isn't reported. */
  get measurements(): VennorCallbacks {
    const { repoter } = this;
    if (!repoter) return {};
    return {
      onReconnected: (statistics) => repoter.commitConnection({ ...statistics, isReconnection: true }),
      onReceivedRttReport: (rtt) => repoter.commitStatistics({ rtt }),
      onIllusionQueueLengthChanged: (illusionQueueLength) =>
        repoter.commitStatistics({ illusionQueueLength }),
      onFrameReceivedInterval: (frameReceivedInterval) => repoter.commitStatistics({ frameReceivedInterval }),
    };
  }

  beginJoin(): void {
    this.joiningSince = steadyNow();
  }
  joined(statistics: ConnectionStatistics): void {
    this.repoter?.commitConnection({ ...statistics, isReconnection: false });
  }
  failedToJoin(): void {
    this.disconnected(this.joiningSince, false);
  }

  lostLine(): void {
    this.reconnectingSince = steadyNow();
  }
  foundLine(): void {
    this.reconnectingSince = 0;
  }
  /** An end without a lost line is no fault of the line. */
  ended(): void {
    if (this.reconnectingSince) this.disconnected(this.reconnectingSince, true);
  }

  dispose(): void {
    this.repoter?.dispose();
  }

  private disconnected(since: number, isReconnection: boolean): void {
    this.repoter?.commitDisconnection({ isReconnection, duration: steadyNow() - since });
  }
}
