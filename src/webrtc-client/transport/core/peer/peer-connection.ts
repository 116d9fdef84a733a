import { steadyNow } from '../../../../base/steady-now';
import {
  CapabilityFlags,
  ErrorCode,
  errorText,
  isChromeEngine,
  logger,
  type MediaKind,
  OrvanaRTCError,
  SdkParameters,
} from '../../../foundation';
import { createStatsFilter } from '../statistics/create-stats-filter';
import type { StatsFilterResult } from '../statistics/result';
import type { StatsFilter } from '../statistics/stats-filter';
import { iceConfiguration, type PeerConnectionSpec } from './ice-configuration';

/** Marks outgoing packets, so that routers can prefer them. */
const CONSTRAINTS = { optional: [{ googDscp: true }] };

/** Ms. A timer that comes this late tells that the page stood still. */
const STALL = 500;

/** An application may have set any value where its hook for descriptions should be. */
export const throughHook = (hook: ((sdp: string) => string) | undefined, sdp: string): string =>
  typeof hook === 'function' ? (hook(sdp) ?? sdp) : sdp;

/** For the compiler the browser's tracks may be of any kind. */
export const kindOf = ({ kind }: MediaStreamTrack): MediaKind => (kind === 'audio' ? 'audio' : 'video');

let lastId = 0;

function createPeerConnection(spec: PeerConnectionSpec): RTCPeerConnection {
  const configuration: RTCConfiguration & { sdpSemantics?: 'plan-b' } = iceConfiguration(spec);
  if (SdkParameters.CHROME_FORCE_PLAN_B && isChromeEngine()) {
    configuration.sdpSemantics = 'plan-b';
    CapabilityFlags.supportUnifiedPlan = false;
  }
  return Reflect.construct(RTCPeerConnection, [configuration, CONSTRAINTS]) as RTCPeerConnection;
}

/**
 * One connection of the browser with what belongs to it. It serves until it is closed; whoever needs
 * a new path makes a new one. The gateway knows it by its `ID`.
 */
export class PeerConnectionWrapper {
  readonly ID = ++lastId;
  onICEConnectionStateChange?: (state: RTCIceConnectionState) => void;
  onConnectionStateChange?: (state: RTCPeerConnectionState) => void;
  audioTrack?: MediaStreamTrack;
  videoTrack?: MediaStreamTrack;
  localCandidateCount = 0;
  allCandidateReceived = false;
  readonly _statsFilter: StatsFilter;
  protected readonly mediaStream = new MediaStream();
  protected offerOptions?: RTCOfferOptions;
  protected readonly pc: RTCPeerConnection;
  private readonly closing = new AbortController();
  private readonly closed: Promise<never>;
  private turn: Promise<unknown> = Promise.resolve();

  constructor(spec: PeerConnectionSpec) {
    this.pc = createPeerConnection(spec);
    this._statsFilter = createStatsFilter(this.pc);
    this.closed = new Promise((_resolve, reject) => {
      const fail = () => reject(new OrvanaRTCError(ErrorCode.PC_CLOSED));
      this.closing.signal.addEventListener('abort', fail);
    });
    this.closed.catch(() => {});
    this.followStates();
    this.countCandidates();
  }

  get isClosed(): boolean {
    return this.closing.signal.aborted;
  }

  async createOfferSDP(): Promise<string> {
    const fail = (text: string): never => {
      logger.error('create offer error:', text);
      throw new OrvanaRTCError(ErrorCode.CREATE_OFFER_FAILED, text);
    };
    const offer = this.pc.createOffer(this.offerOptions);
    const { sdp } = await offer.catch((error: unknown) => fail(errorText(error)));
    return sdp || fail('offer sdp is empty');
  }

  async setOfferSDP(sdp: string): Promise<void> {
    try {
      await this.pc.setLocalDescription({ type: 'offer', sdp });
    } catch (error) {
      logger.error('set local offer error', errorText(error));
      throw new OrvanaRTCError(ErrorCode.CREATE_OFFER_FAILED, errorText(error));
    }
  }

  async setAnswerSDP(sdp: string): Promise<void> {
    try {
      await this.pc.setRemoteDescription({ type: 'answer', sdp });
    } catch (error) {
      // The same answer came twice.
      if ((error as Error).name === 'InvalidStateError' && this.pc.signalingState === 'stable')
        return logger.debug(`[pc-${this.ID}] ignore invalidstate error`);
      // Whoever has left needs no line.
      if (!this.isClosed) logger.error('set remote answer error', errorText(error));
      throw new OrvanaRTCError(ErrorCode.SET_ANSWER_FAILED, errorText(error));
    }
  }

  /** Runs changes of the descriptions one after the other. */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = this.untilClosed(this.turn.then(work));
    this.turn = result.catch(() => {});
    return result;
  }

  getStats(): StatsFilterResult {
    return this._statsFilter.getStats();
  }

  close(): void {
    this.onICEConnectionStateChange = undefined;
    this.onConnectionStateChange = undefined;
    this.closing.abort();
    this.pc.close();
    this._statsFilter.destroy();
  }

  /** Closing ends the step: a closed connection of the browser leaves its callers without an answer. */
  protected untilClosed<T>(step: Promise<T>): Promise<T> {
    return Promise.race([this.closed, step]);
  }

  private followStates(): void {
    const { pc, closing } = this;
    const listen = (event: keyof RTCPeerConnectionEventMap, listener: () => void) =>
      pc.addEventListener(event, listener, { signal: closing.signal });
    listen('iceconnectionstatechange', () => this.onICEConnectionStateChange?.(pc.iceConnectionState));
    listen('connectionstatechange', () => this.onConnectionStateChange?.(pc.connectionState));
    listen('signalingstatechange', () => {
      if (pc.connectionState === 'closed') this.onConnectionStateChange?.('closed');
    });
  }

  /**
   * Without a single candidate there is no way out of this machine. A page that stood still has candidates
   * waiting in its queue: its time begins anew, and late ones count too.
   */
  private countCandidates(): void {
    const { signal } = this.closing;
    let timer: ReturnType<typeof setTimeout>;
    const end = (message: string) => {
      clearTimeout(timer);
      this.allCandidateReceived = true;
      logger.debug(`[pc-${this.ID}] ${message}`, this.localCandidateCount);
    };
    const wait = () => {
      const { CANDIDATE_TIMEOUT } = SdkParameters;
      const latest = steadyNow() + CANDIDATE_TIMEOUT + STALL;
      const timeIsUp = () =>
        steadyNow() > latest ? wait() : end('onicecandidate timeout, local candidate count');
      timer = setTimeout(timeIsUp, CANDIDATE_TIMEOUT);
    };
    wait();
    signal.addEventListener('abort', () => clearTimeout(timer));
    const count = ({ candidate }: RTCPeerConnectionIceEvent) => {
      if (!candidate) end('local candidate count');
      else if (candidate.candidate) this.localCandidateCount++;
    };
    this.pc.addEventListener('icecandidate', count, { signal });
  }
}
