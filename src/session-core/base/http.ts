import { redact } from '../../base/redact';
import { GenericError } from '../errors';
import { EduLogger } from '../logging/logger';
import { REPLY_LIMIT_MS, REPLY_TIMEOUT } from './reply-limit';

/** What every scene, education and report endpoint answers with. */
export interface ApiEnvelope<T = unknown> {
  /** 0 = success. The report endpoints send it as text. */
  code?: number | string;
  msg?: string;
  message?: string;
  data: T;
  /** The service's time in ms, where an endpoint gives one. */
  ts?: number;
  /** The failure text of a reply without `code`. */
  error?: string;
  /** HTTP status of the exchange; no endpoint sends it. */
  __status: number;
}

/** The service hasn't spoken: the line is away, or something on the way has answered in its place. */
export class Unanswered extends GenericError {}

export interface HttpRequest {
  method: string;
  headers: Record<string, string>;
  body?: BodyInit;
}

/** Reply and request are cleaned as records: that is cheaper and surer than cleaning their text. */
const asLogText = (value: unknown): string => JSON.stringify(redact(value));

function logReply(url: string, request: HttpRequest, response: Response, reply: unknown): void {
  const head = ['[http] ', request.method, '#', url, ' response params: ', asLogText(request)];
  const result = [' response: ', asLogText(reply), ' status: ', response.status];
  EduLogger.info(...head, ...result, ' statusText: ', response.statusText);
}

function logFailure(url: string, request: HttpRequest, error: GenericError, response?: Response): void {
  const head = ['[http] ', request.method, '#', url, ' request failed code: ', error.code];
  const detail = [', msg: ', error.message, ', params: ', asLogText(request)];
  const status = [' status: ', response?.status ?? '', ' statusText: ', response?.statusText ?? ''];
  EduLogger.info(...head, ...detail, ...status);
}

/**
 * One exchange whose reply is read as JSON whatever its HTTP status. No retry. Past the limit it is broken off,
 * or it would keep one of the page's few connections.
 */
export async function httpFetchJson<T = unknown>(
  url: string,
  request: HttpRequest,
  limitMs = REPLY_LIMIT_MS,
): Promise<ApiEnvelope<T>> {
  const limit = new AbortController();
  const expire = () => limit.abort({ ...REPLY_TIMEOUT, message: 'The service has not answered in time' });
  const timer = Number.isFinite(limitMs) ? setTimeout(expire, limitMs) : undefined;
  let response: Response | undefined;
  try {
    response = await fetch(url, { ...request, signal: limit.signal });
    const reply = (await response.json()) as ApiEnvelope<T>;
    reply.__status = response.status;
    logReply(url, request, response, reply);
    return reply;
  } catch (cause) {
    const error = new Unanswered(limit.signal.aborted ? limit.signal.reason : cause);
    logFailure(url, request, error, response);
    throw error;
  } finally {
    clearTimeout(timer);
  }
}
