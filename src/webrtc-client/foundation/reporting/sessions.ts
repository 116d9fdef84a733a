/** What every event of a session carries. */
interface ReportBaseInfo {
  sid: string;
  lts: number;
  success: boolean | null;
  cname: string | null;
  uid: number | string | null;
  peer: number | null;
  cid: number | null;
  elapse: number | null;
  extend: string | null;
  vid: number | string;
}

/** Times are ms since the epoch. */
export interface ReportSession {
  info: ReportBaseInfo;
  startTime: number;
  lastJoinSuccessTime?: number;
}

const emptyInfo = (): ReportBaseInfo => ({
  sid: '',
  lts: 0,
  success: null,
  cname: null,
  uid: null,
  peer: null,
  cid: null,
  elapse: null,
  extend: null,
  vid: 0,
});

/** The sessions that were reported, by session id. */
export class ReportSessions extends Map<string, ReportSession> {
  /** Nothing when the session is known already. */
  open(sid: string, cname: string): ReportSession | undefined {
    if (this.has(sid)) return undefined;
    const session = { info: { ...emptyInfo(), sid, cname }, startTime: Date.now() };
    this.set(sid, session);
    return session;
  }

  vidOf(sid: unknown): number {
    return Number(this.get(String(sid))?.info.vid) || 0;
  }
}
