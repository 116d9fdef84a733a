interface Details {
  /** A member of the failing operation's table in `error-codes.ts`. */
  code?: number;
  originalError?: unknown;
  /** The service's own code, when its answer was the failure. */
  serverCode?: number;
}

/** A format with its values, as in `['Join channel %s timed out', channelId]`. */
type Text = string | [format: string, ...values: (string | number)[]];

function format(text: Text): string {
  if (typeof text === 'string') return text;
  const [pattern, ...values] = text;
  return pattern.replace(/%[sd]/g, (marker) => String(values.shift() ?? marker));
}

/** Everything that an operation of this client rejects with. */
export class RtmError extends Error {
  readonly code?: number;
  readonly originalError?: unknown;
  readonly serverCode?: number;

  constructor(text: Text, details: number | Details = {}) {
    super(format(text));
    this.name = new.target.name;
    const { code, originalError, serverCode } = typeof details === 'number' ? { code: details } : details;
    this.code = code;
    this.originalError = originalError;
    this.serverCode = serverCode;
  }
}

export class RtmInvalidArgumentError extends RtmError {}
export class RtmInvalidStateError extends RtmError {}
/** A count, a rate or a size is over its limit. */
export class RtmLimitExceededError extends RtmError {}
export class RtmTimeoutError extends RtmError {}
/** The service refused, or something below failed. */
export class RtmFailureError extends RtmError {}
export class RtmUnexpectedError extends RtmError {}
export class RtmTokenError extends RtmError {}

const BROKEN_INSIDE = { SESSION_NOT_FOUND: 'Failed to get session of the client' };

/** The client contradicts itself. */
export class RtmInternalError extends RtmError {
  constructor(readonly key: keyof typeof BROKEN_INSIDE) {
    super(BROKEN_INSIDE[key]);
  }
}
