import { fromEventPattern, timeout } from 'rxjs';
import { Emitter } from '../../base/emitter';
import { steadyNow } from '../../base/steady-now';
import type { RtmContext } from '../foundation/context';
import { RtmInternalError, RtmInvalidStateError } from '../foundation/errors';
import { type ReportFields, sendEventReport } from '../foundation/reports';
import type { ConnectionState } from '../foundation/states';
import type { Session } from './session';

/** How long a send waits for a lost connection; the rest of its time is for the acknowledgement. */
const RECONNECTION_MS = 9000;

interface CurrentLoginEvents {
  RECONNECTED: [];
  connectionStateChanged: [state: ConnectionState];
  sessionEnded: [];
}

/** Whether a client is logged in, and by which session. The client writes it, all its operations read it. */
export class CurrentLogin extends Emitter<CurrentLoginEvents> {
  connectionState: ConnectionState = 'DISCONNECTED';
  /** Kept after the service has thrown it out, until the logout. */
  session?: Session;

  constructor(readonly context: RtmContext) {
    super();
  }

  /** The session of a connected client; `code` is the calling operation's own for "not logged in". */
  requireConnected(code: number): Session {
    if (this.connectionState !== 'CONNECTED')
      throw new RtmInvalidStateError('The client is not logged in', code);
    return this.getSession();
  }

  getSession(): Session {
    if (!this.session) throw new RtmInternalError('SESSION_NOT_FOUND');
    return this.session;
  }

  /** Resolves with the time in ms that passed until the client was connected again. */
  async afterReconnection(session: Session): Promise<number> {
    const start = steadyNow();
    const reconnected$ = fromEventPattern(
      (listener) => this.on('RECONNECTED', listener),
      (listener) => this.off('RECONNECTED', listener),
    );
    await session.line.wait(reconnected$.pipe(timeout({ first: RECONNECTION_MS })));
    return steadyNow() - start;
  }

  /** Reports an event of the present login. */
  report(name: string, fields: ReportFields = {}): void {
    const { uid: userId, sid } = this.context;
    const elapse = this.session ? Math.round(steadyNow() - this.session.startTime) : 0;
    sendEventReport(this.context, name, { ...fields, elapse, lts: BigInt(Date.now()), sid, userId });
  }
}
