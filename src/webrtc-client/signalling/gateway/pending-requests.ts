import type { AnswerFrame, RequestFrame, SignalRequestType } from '../../../wire/rtc';
import { ErrorCode, OrvanaRTCError, randomId } from '../../foundation';

/** Ms. A gateway answers in a fraction of a second; one that takes this long has lost the request. */
const ANSWER_TIMEOUT = 10_000;
const ID_DIGITS = 6;

/**
 * Without their answer media would be missing on one side only. The line counts as dead then: the
 * reconnection that follows negotiates everything anew.
 */
const VITAL: SignalRequestType[] = ['PUBLISH', 'UNPUBLISH', 'SUBSCRIBE', 'SUBSCRIBE_CHANGE', 'UNSUBSCRIBE'];

type Message = Record<string, unknown>;
type Settle = { resolve: (answer: Message) => void; reject: (error: OrvanaRTCError) => void };

interface Listeners {
  onAnswer: () => void;
  onTimeout: (type: SignalRequestType, message?: Message) => void;
  onDeadLine: () => void;
}

/** The requests on the current socket that wait for their answer. */
export class PendingRequests {
  private readonly pending = new Map<string, Settle>();

  constructor(
    private readonly sendFrame: (frame: RequestFrame) => void,
    private readonly listeners: Listeners,
  ) {}

  send(type: SignalRequestType, message?: Message): Promise<Message> {
    const id = randomId(ID_DIGITS, `${type}-`);
    return new Promise<Message>((resolve, reject) => {
      this.sendFrame({ _id: id, _type: type, _message: message ?? {} });
      const timer = setTimeout(() => this.onTimeout(id, type, message), ANSWER_TIMEOUT);
      const ending =
        <T>(settle: (value: T) => void) =>
        (value: T) => {
          clearTimeout(timer);
          this.pending.delete(id);
          settle(value);
        };
      this.pending.set(id, { resolve: ending(resolve), reject: ending(reject) });
    });
  }

  settle({ _id, _result, _message }: AnswerFrame): void {
    const request = this.pending.get(_id);
    if (!request) return;
    this.listeners.onAnswer();
    if (_result === 'success') return request.resolve(_message);
    const { code, reason, option } = (_message ?? {}) as { code?: number; reason?: string; option?: object };
    request.reject(
      new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, reason, { code, ...(option && { option }) }),
    );
  }

  /** The socket is gone: no answer will come. */
  abort(): void {
    for (const { reject } of this.pending.values())
      reject(new OrvanaRTCError(ErrorCode.WS_ABORT, 'the websocket closed before the answer'));
  }

  private onTimeout(id: string, type: SignalRequestType, message?: Message): void {
    this.listeners.onTimeout(type, message);
    if (VITAL.includes(type)) this.listeners.onDeadLine();
    this.pending.get(id)?.reject(new OrvanaRTCError(ErrorCode.TIMEOUT, `no answer to ${type}`));
  }
}
