import { ReplyCode } from '../../src/wire/rest';
import { Refusal, type Call } from '../http';
import { Allowances, type Rate } from '../limits/allowance';

/** All that one user asks. */
const REQUESTS = { atOnce: 2000, perSecond: 200 };

/** What a student makes the whole room hear of: far more than anybody types or clicks. */
const CHANGES = { atOnce: 200, perSecond: 10 };

/** So much of a body counts as one more request. */
const BYTES_OF_A_REQUEST = 10_000;

function take(allowances: Allowances, name: string, cost: number): void {
  if (!allowances.of(name).take(cost)) throw new Refusal(ReplyCode.tooManyRequests, 'Too many requests');
}

/** Counts each request once, however many rights are looked up for it. */
function counter(rate: Rate): (call: Call, name: string) => void {
  const allowances = new Allowances(rate);
  const counted = new WeakSet<Call['headers']>();
  return ({ headers, raw }, name) => {
    if (counted.has(headers)) return;
    counted.add(headers);
    take(allowances, name, 1 + raw.length / BYTES_OF_A_REQUEST);
  };
}

/** Refuses who asks too often. */
export class RequestRates {
  readonly count = counter(REQUESTS);
  private readonly changes = counter(CHANGES);
  private readonly echoes = new Allowances(CHANGES);

  countChange(call: Call, user: string): void {
    this.changes(call, JSON.stringify([call.params.room, user]));
  }

  /** For a request, however small, that has `length` characters sent to everybody. */
  countEcho(call: Call, user: string, length: number): void {
    take(this.echoes, JSON.stringify([call.params.room, user]), length / BYTES_OF_A_REQUEST);
  }
}
