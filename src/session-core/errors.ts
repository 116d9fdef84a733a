/** What is known about a failure where it first surfaces. */
interface ErrorSource {
  message?: string;
  code?: number | string;
  name?: string;
}

interface ErrorExtra {
  /** The service's reply code as decimal text. */
  errCode?: string;
}

const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

function fieldsOf(source: unknown): ErrorSource {
  if (typeof source !== 'object' || source === null) return { message: textOf(source) };
  const { message, code, name } = source as ErrorSource;
  const known = typeof code === 'number' || typeof code === 'string';
  return { message: textOf(message), code: known ? code : undefined, name: textOf(name) };
}

/** The one error of the session core, the stores and the application shell. */
export class GenericError extends Error {
  readonly code?: number | string;
  /** The service's reply code as text; the texts for the user are chosen by it. */
  readonly errCode?: string;

  constructor(source: unknown, extra: ErrorExtra = {}) {
    const { message, code, name } = fieldsOf(source);
    super(message ?? '', { cause: source });
    this.name = name || 'GenericError';
    this.code = code;
    this.errCode = extra.errCode;
  }

  override toString(): string {
    const code = this.errCode ?? this.code;
    const head = code === undefined ? this.name : `${this.name} ${code}`;
    return this.message ? `${head}: ${this.message}` : head;
  }
}

/** A failure is wrapped once, where it first surfaces, and keeps its fields on the way up. */
export const GenericErrorWrapper = (source: unknown, extra?: ErrorExtra): GenericError =>
  source instanceof GenericError ? source : new GenericError(source, extra);
