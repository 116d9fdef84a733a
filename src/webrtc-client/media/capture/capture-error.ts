import { ErrorCode, logger, OrvanaRTCError } from '../../foundation';

/** Browsers never agreed on the names of one failure; old names are still sent by old ones. */
const CODES = new Map<string, ErrorCode>([
  ['Starting video failed', ErrorCode.MEDIA_OPTION_INVALID],
  ['OverconstrainedError', ErrorCode.MEDIA_OPTION_INVALID],
  ['TrackStartError', ErrorCode.MEDIA_OPTION_INVALID],
  ['NotFoundError', ErrorCode.DEVICE_NOT_FOUND],
  ['DevicesNotFoundError', ErrorCode.DEVICE_NOT_FOUND],
  ['NotSupportedError', ErrorCode.NOT_SUPPORTED],
  ['NotReadableError', ErrorCode.NOT_READABLE],
  ['InvalidStateError', ErrorCode.PERMISSION_DENIED],
  ['NotAllowedError', ErrorCode.PERMISSION_DENIED],
  ['PERMISSION_DENIED', ErrorCode.PERMISSION_DENIED],
  ['PermissionDeniedError', ErrorCode.PERMISSION_DENIED],
  ['ConstraintNotSatisfiedError', ErrorCode.CONSTRAINT_NOT_SATISFIED],
]);

function mapGetUserMediaError(name: string, message: string): OrvanaRTCError {
  const code = CODES.get(name);
  if (!code) logger.error('getUserMedia unexpected error', name);
  return new OrvanaRTCError(code ?? ErrorCode.UNEXPECTED_ERROR, `${name}: ${message}`);
}

/** The error that callers get for whatever a capture call threw. */
export function toCaptureError(failure: unknown): OrvanaRTCError {
  if (failure instanceof OrvanaRTCError) return failure;
  const { name, code, message } = Object(failure) as {
    name?: string;
    code?: string | number;
    message?: string;
  };
  return mapGetUserMediaError(String(name || code || failure), message ?? '');
}
