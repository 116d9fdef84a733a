import type { TallyoEncoder, TallyoReportEnvelope } from './encoder';
import type { Fields } from './hub';

export interface LogNode {
  /** Ms. */
  timestamp: number;
  logObject: Fields;
}

interface Letter {
  url: string;
  envelope: TallyoReportEnvelope;
}

class LogQueue<T> {
  private items: T[] = [];

  get next(): T | undefined {
    return this.items[0];
  }

  get length(): number {
    return this.items.length;
  }

  append(item: T): void {
    this.items.push(item);
  }

  done(): void {
    this.items.shift();
  }
}

const ATTEMPTS = 3;

/** All reports wait behind the one on its way: a host that never answers must not hold them for ever. */
const ANSWER_MS = 10_000;

async function post({ url, envelope }: Letter): Promise<void> {
  const reply = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(envelope),
    signal: AbortSignal.timeout(ANSWER_MS),
  });
  if (!reply.ok) throw new Error(`report log failed, request status code ${reply.status}`);
}

async function send(letter: Letter): Promise<void> {
  let failure: unknown;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++)
    try {
      return await post(letter);
    } catch (error) {
      failure = error;
    }
  const text = failure instanceof Error ? failure.message : String(failure);
  throw new Error(`report log failed (with ${ATTEMPTS} times failed), error: ${text}`);
}

/** One for the page: reports leave one after another, in the order in which they were made. */
const queue = new LogQueue<Letter>();

/** The letter on its way stays first in the queue, so that whoever adds one knows of it. */
async function sendAll(): Promise<void> {
  for (let letter = queue.next; letter; letter = queue.next) {
    try {
      await send(letter);
    } catch (error) {
      console.warn(error);
    }
    queue.done();
  }
}

export class ClientLoggerReporter {
  constructor(
    private readonly encoder: TallyoEncoder,
    private readonly resourceURL: string,
    /** Field that gets the time of the line. */
    private readonly timestampKey?: string,
  ) {}

  async report({ timestamp, logObject }: LogNode, event: string): Promise<void> {
    const fields = { ...(this.timestampKey && { [this.timestampKey]: timestamp }), ...logObject };
    const body = Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, String(value)]));
    queue.append({ url: this.resourceURL, envelope: this.encoder.encode(event, body) });
    if (queue.length === 1) await sendAll();
  }
}
