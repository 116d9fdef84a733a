import { vi } from 'vitest';

export interface SentRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body: unknown;
}

const parsed = (body: unknown): unknown => (typeof body === 'string' ? JSON.parse(body) : body);

/** Answers every request of a test in turn (the last answer stays) and keeps what was sent. */
export function scriptFetch(...answers: (object | string)[]): SentRequest[] {
  const sent: SentRequest[] = [];
  vi.stubGlobal('fetch', async (url: string, { method, headers, body }: RequestInit) => {
    sent.push({ method: method!, url, headers: headers as Record<string, string>, body: parsed(body) });
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    const { status = 200, ...reply } = answer as { status?: number };
    return new Response(typeof answer === 'string' ? answer : JSON.stringify(reply), { status });
  });
  return sent;
}
