const TOO_MANY_REQUESTS = 429;

/** Turns an address into the one to fetch. */
export type Convert = (url: string) => string;

export interface FetchOptions {
  /** What is asked for, as a failure's message names it. */
  what: string;
  /** A host that doesn't answer in this time is left for the next one. */
  answerMs: number;
  headers?: Record<string, string>;
  signal?: AbortSignal;
}

/** The service has answered, but not with what was asked for. */
export class FetcherError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }

  /** It has said no, and isn't just busy or broken: asking again won't help. */
  get isRefusal(): boolean {
    return this.status < 500 && this.status !== TOO_MANY_REQUESTS;
  }
}

/** Asks hosts that all know the same, one after the other. */
export class PilvoFetcher {
  constructor(
    private readonly hosts: readonly string[],
    private readonly convert: Convert = (url) => url,
  ) {}

  /** Rejects with a host's refusal, or else with the last one's failure. */
  async get<T>(path: string, options: FetchOptions): Promise<T> {
    const failures: unknown[] = [];
    for (const host of this.hosts)
      try {
        return await this.getFrom<T>(host + path, options);
      } catch (error) {
        failures.push(error);
      }
    throw failures.find(isRefusal) ?? failures.at(-1) ?? new Error('no whiteboard host');
  }

  private async getFrom<T>(url: string, { what, answerMs, headers, signal }: FetchOptions): Promise<T> {
    const signals = [AbortSignal.timeout(answerMs), ...(signal ? [signal] : [])];
    const reply = await fetch(this.convert(url), { headers, signal: AbortSignal.any(signals) });
    if (reply.ok) return (await reply.json()) as T;
    const said = (await reply.json().catch(() => null)) as { message?: string } | null;
    throw new FetcherError(
      `${what} can't be read: ${said?.message ?? `status ${reply.status}`}`,
      reply.status,
    );
  }
}

export const isRefusal = (error: unknown): boolean => error instanceof FetcherError && error.isRefusal;
