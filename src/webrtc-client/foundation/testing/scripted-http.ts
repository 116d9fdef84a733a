import { vi } from 'vitest';

export interface SentRequest {
  url: string;
  headers: Record<string, string>;
  /** Parsed when it is JSON. */
  body: Record<string, unknown>;
  /** Ms since the epoch. */
  at: number;
}

const parse = (body: unknown) => {
  try {
    return JSON.parse(String(body)) as SentRequest['body'];
  } catch {
    return body as SentRequest['body'];
  }
};

/**
 * Stands in for the network. `answer` gives each request's reply (a text goes out as it
 * is, a `Response` too, anything else as JSON), throws for a dead line, or never settles.
 */
export function scriptHttp(answer: (request: SentRequest, index: number) => unknown): SentRequest[] {
  const sent: SentRequest[] = [];
  const reply = async (url: string, init: RequestInit): Promise<Response> => {
    const request = {
      url,
      headers: init.headers as Record<string, string>,
      body: parse(init.body),
      at: Date.now(),
    };
    sent.push(request);
    const content = await answer(request, sent.length - 1);
    if (content instanceof Response) return content;
    return new Response(typeof content === 'string' ? content : JSON.stringify(content));
  };
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const cut = new Promise<never>((_resolve, reject) => {
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason));
    });
    return Promise.race([reply(url, init), cut]);
  });
  return sent;
}
