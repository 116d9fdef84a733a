import { redact } from '../../../base/redact';
import { ErrorCode, errorText, OrvanaRTCError } from '../errors';
import { SdkParameters } from '../parameters';
import { throttleByKey } from '../throttle';
import type { ApiName } from './api-names';
import type { EventQueue } from './event-queue';
import { toJson } from './json';
import { logger } from './logger';
import { ReportEventType } from './report-items';
import type { ReportSession, ReportSessions } from './sessions';

/** Ms after which an operation without an outcome is reported as timed out. */
const INVOKE_TIMEOUT = 60_000;
/** Records kept until a client has a session; the oldest give way. */
const MAX_WAITING = 1000;

export const ApiTag = { TRACER: 'tracer' } as const;

/** A listed name, or class and method of a decorated operation. */
type OperationName = ApiName | `${string}.${string}`;

export interface ApiInvokeRequest {
  name: OperationName;
  /** The arguments, with null in the place of every token, password and secret. */
  options?: unknown;
  tag?: string;
  /** Ms. */
  timeout?: number;
  reportResult?: boolean;
}

/** One of the two is called, once. */
export interface ApiInvokeHandle {
  /** Gives the result back; a throttled call gives nothing. */
  onSuccess<T = void>(result?: T): T | undefined;
  onError(error: unknown): void;
}

/** Does the work and tells the call how it ended; of a promise, when it settles. */
export function answerWith<T>(call: ApiInvokeHandle, work: () => T | Promise<T>): T | Promise<T> {
  const succeed = (value: T): T => {
    call.onSuccess(value);
    return value;
  };
  const fail = (error: unknown): never => {
    call.onError(error);
    throw error;
  };
  let result: T | Promise<T>;
  try {
    result = work();
  } catch (error) {
    return fail(error);
  }
  return result instanceof Promise ? result.then(succeed, fail) : succeed(result);
}

interface Outcome {
  success?: boolean;
  error?: string;
  result?: unknown;
}
export interface ApiInvokeRecord extends Outcome {
  tag?: string;
  invokeId: number;
  sid: string | null;
  name: OperationName;
  apiInvokeTime: number;
  options?: unknown;
  /** Only a plug-in's records have them. */
  states?: unknown;
  lts?: number;
}

/** Who can lend a record its session: every client, from its first join on. */
export interface ReportingClient {
  readonly _sessionId: string | null;
}

const json = (value: unknown): string | undefined => (value ? toJson(value) : undefined);

const payloadOf = (record: ApiInvokeRecord, lts: number, { info, startTime }: ReportSession) => ({
  invokeId: record.invokeId,
  sid: record.sid,
  cname: info.cname,
  cid: info.cid,
  uid: info.uid,
  lts,
  success: record.success,
  elapse: lts - startTime,
  execElapse: lts - record.apiInvokeTime,
  apiName: record.name,
  options: json(redact(record.options)),
  execStates: json(redact(record.states)),
  execResult: json(redact(record.result)),
  errorCode: json(record.error),
});

/** One call of a public operation. Its time running out is reported, but doesn't end it. */
class ApiCall {
  private isOpen = true;
  private readonly timer: ReturnType<typeof setTimeout>;

  constructor(
    private readonly record: ApiInvokeRecord,
    private readonly send: (record: ApiInvokeRecord) => void,
    timeout: number,
  ) {
    this.log('start', record.options);
    this.timer = setTimeout(() => this.timeOut(), timeout);
  }

  readonly succeed = (outcome: Outcome): void => {
    const { name } = this.record;
    this.end(outcome, new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, `${name}: this api invoke is end`));
    this.log('onSuccess');
  };

  readonly fail = (error: unknown): void => {
    this.end({ success: false, error: errorText(error) }, error);
    this.log('onFailure', errorText(error));
  };

  readonly close = (): void => {
    this.isOpen = false;
    clearTimeout(this.timer);
  };

  private end(outcome: Outcome, complaint: unknown): void {
    if (!this.isOpen) throw complaint;
    this.close();
    this.send({ ...this.record, ...outcome });
  }

  private timeOut(): void {
    this.send({ ...this.record, error: ErrorCode.API_INVOKE_TIMEOUT, success: false });
    logger.debug(`${this.record.name} timeout`);
  }

  private log(what: string, ...details: unknown[]): void {
    if (SdkParameters.SHOW_REPORT_INVOKER_LOG) logger.info(`${this.record.name} ${what}`, ...details);
  }
}

/** One record for each call of a public operation: what was asked, how it ended, how long it took. */
export class ApiInvokeReports {
  private lastId = 0;
  private waiting: ApiInvokeRecord[] = [];

  constructor(
    private readonly queue: EventQueue,
    private readonly sessions: ReportSessions,
  ) {}

  /** With `throttleMs`, of many calls of one operation only the last in that time is reported. */
  open(sid: string | null, request: ApiInvokeRequest, throttleMs?: number): ApiInvokeHandle {
    const { name, options, tag, timeout, reportResult = true } = request;
    const record = { tag, invokeId: ++this.lastId, sid, name, apiInvokeTime: Date.now(), options };
    const call = new ApiCall(record, (outcome) => this.send(outcome), timeout || INVOKE_TIMEOUT);
    const settle = <T>(step: (value: T) => void, key: string, value: T) => {
      if (throttleMs) throttleByKey(step, name + key, throttleMs, call.close, value);
      else step(value);
    };
    return {
      onSuccess<T>(result?: T): T | undefined {
        settle(call.succeed, 'Success', { success: true, ...(reportResult && { result }) });
        return throttleMs ? undefined : result;
      },
      onError: (error) => settle(call.fail, 'Error', error),
    };
  }

  /** False when the record is not wanted or has to wait for a session. */
  send(record: ApiInvokeRecord): boolean {
    if (record.tag && SdkParameters.NOT_REPORT_EVENT.includes(record.tag)) return false;
    const session = record.sid === null ? undefined : this.sessions.get(record.sid);
    if (!session) {
      this.waiting.push(record);
      if (this.waiting.length > MAX_WAITING) this.waiting.shift();
      return false;
    }
    const data = payloadOf(record, record.lts ?? Date.now(), session);
    this.queue.send({ type: ReportEventType.API_INVOKE, data }, false);
    return true;
  }

  /** Sends what waits under the session of the first client that has one. */
  adopt(clients: readonly ReportingClient[]): void {
    for (const { _sessionId: sid } of clients) {
      if (!sid) continue;
      const waiting = this.waiting;
      this.waiting = [];
      for (const record of waiting) this.send({ ...record, sid });
    }
  }
}
