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

/** Everything that an operation of this client rejects with. Names are spelled out: the build renames classes. */
export class RtmError extends Error {
  override name = 'RtmError';
  readonly code?: number;
  readonly originalError?: unknown;
  readonly serverCode?: number;

  constructor(text: Text, details: number | Details = {}) {
    super(format(text));
    const { code, originalError, serverCode } = typeof details === 'number' ? { code: details } : details;
    this.code = code;
    this.originalError = originalError;
    this.serverCode = serverCode;
  }
}

export class RtmInvalidArgumentError extends RtmError {
  override name = 'RtmInvalidArgumentError';
}

export class RtmInvalidStateError extends RtmError {
  override name = 'RtmInvalidStateError';
}

/** A count, a rate or a size is over its limit. */
export class RtmLimitExceededError extends RtmError {
  override name = 'RtmLimitExceededError';
}

export class RtmTimeoutError extends RtmError {
  override name = 'RtmTimeoutError';
}

/** The service refused, or something below failed. */
export class RtmFailureError extends RtmError {
  override name = 'RtmFailureError';
}

export class RtmUnexpectedError extends RtmError {
  override name = 'RtmUnexpectedError';
}

export class RtmTokenError extends RtmError {
  override name = 'RtmTokenError';
}

/** A transfer was ended by its caller or by a logout. */
export class RtmCanceledError extends RtmError {
  override name = 'RtmCanceledError';
}

/** What a transfer takes for granted doesn't hold. */
export class RtmAssertionError extends RtmError {
  override name = 'RtmAssertionError';
}

const BROKEN_INSIDE = { SESSION_NOT_FOUND: 'Failed to get session of the client' };

/** The client contradicts itself. */
export class RtmInternalError extends RtmError {
  override name = 'RtmInternalError';

  constructor(readonly key: keyof typeof BROKEN_INSIDE) {
    super(BROKEN_INSIDE[key]);
  }
}
