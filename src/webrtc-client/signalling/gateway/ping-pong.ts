import { steadyNow } from '../../../base/steady-now';
import { logger, SdkParameters } from '../../foundation';
import { DisconnectReason } from './events';
import type { GatewaySignal } from './gateway-signal';
import { RollingMean } from './rolling-mean';

/** Ms between two pings; an unanswered one counts as a round trip of this length. */
const INTERVAL = 3000;
const SAMPLES = 5;

/** Measures the way to the gateway and notices when nobody is at its other end. */
export class PingPong {
  private readonly rttRolling = new RollingMean(SAMPLES);
  /** Pings since the last answered one. */
  private unanswered = 0;
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly signal: GatewaySignal) {}

  /** Ms. */
  get rtt(): number {
    return this.rttRolling.mean();
  }

  start(): void {
    this.stop();
    this.timer = setInterval(() => this.ping(), INTERVAL);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.unanswered = 0;
  }

  private ping(): void {
    const { signal } = this;
    if (signal.websocket.state !== 'connected') return;
    if (this.unanswered > 0) this.rttRolling.add(INTERVAL);
    this.unanswered++;
    if (this.isLineDead()) signal.reconnect('retry', DisconnectReason.TIMEOUT);
    else void this.measure();
  }

  /** Pings may be late on a busy line; the line is dead when nothing else comes either. */
  private isLineDead(): boolean {
    if (this.unanswered < SdkParameters.PING_PONG_TIME_OUT) return false;
    const { silence } = this.signal;
    logger.warning(`PINGPONG Timeout. Last Socket Message: ${Math.round(silence)}ms`);
    return silence > SdkParameters.WEBSOCKET_TIMEOUT_MIN;
  }

  private async measure(): Promise<void> {
    const start = steadyNow();
    try {
      await this.signal.request('PING');
      this.unanswered = 0;
      const pingpongElapse = Math.round(steadyNow() - start);
      this.rttRolling.add(pingpongElapse);
      if (SdkParameters.REPORT_STATS) this.signal.send('PING_BACK', { pingpongElapse });
    } catch {
      // The next ping tells whether it matters.
    }
  }
}
