import type { Answer, Request, Requests } from '../messages';

function parse(text: string): Request | undefined {
  try {
    const request = JSON.parse(text) as Request;
    return Number.isInteger(request.id) && Array.isArray(request.args) ? request : undefined;
  } catch {
    return undefined;
  }
}

/** Does what the page asks for, if it is one of the requests. What is no request at all gets no answer. */
export async function answer(text: string, requests: Requests): Promise<Answer | undefined> {
  const request = parse(text);
  if (!request) return undefined;
  const { id, name, args } = request;
  try {
    if (!Object.hasOwn(requests, name)) throw new Error('no such request');
    return { id, result: await (requests[name] as (...values: unknown[]) => unknown)(...args) };
  } catch (error) {
    return { id, failure: error instanceof Error ? error.message : String(error) };
  }
}
