import type { JoinInfo } from '../../foundation';
import { reporter } from '../../foundation/reporting/event-reporter';
import { DisconnectReason, type DisconnectedReason } from './events';

/** A close that the user didn't ask for has its cause at the service or on the way to it. */
export function reportCodeOf(reason: DisconnectedReason): DisconnectReason {
  if (reason === 'LEAVE') return reason;
  return reason === 'NETWORK_ERROR' ? reason : DisconnectReason.SERVER_ERROR;
}

/** `lts`: ms since the epoch, when the attempt began. */
export function reportJoin(joinInfo: JoinInfo, lts: number, addr: string | null, failure?: unknown): void {
  const { sid, vid, uid, cid } = joinInfo;
  if (failure === undefined)
    return reporter.joinGateway(sid, { lts, succ: true, ec: null, vid, addr, uid, cid });
  const ec = typeof failure === 'string' ? failure : (failure as Error).message;
  reporter.joinGateway(sid, { lts, succ: false, ec, addr, uid, cid });
}

export function reportQuit({ sid, cname, uid, cid }: JoinInfo, errorCode: string): void {
  const succ = errorCode === DisconnectReason.LEAVE ? 1 : -1;
  reporter.WebSocketQuit(sid, { lts: Date.now(), succ, cname, uid, cid, errorCode });
}
