import { sameNames } from './names';
import { logger } from './reporting/logger';

/** Every code's text equals its name, but for one that all callers know by its old spelling. */
export const ErrorCode = {
  ...sameNames(
    'UNEXPECTED_ERROR',
    'UNEXPECTED_RESPONSE',
    'TIMEOUT',
    'INVALID_PARAMS',
    'NOT_READABLE',
    'NOT_SUPPORTED',
    'INVALID_OPERATION',
    'OPERATION_ABORTED',
    'WEB_SECURITY_RESTRICT',
    'NETWORK_ERROR',
    'NETWORK_TIMEOUT',
    'NETWORK_RESPONSE_ERROR',
    'API_INVOKE_TIMEOUT',
    'ENUMERATE_DEVICES_FAILED',
    'DEVICE_NOT_FOUND',
    'DESKTOP_IS_NULL',
    'DESKTOP_CAPTURER_GET_SOURCES_ERROR',
    'CHROME_PLUGIN_NO_RESPONSE',
    'CHROME_PLUGIN_NOT_INSTALL',
    'MEDIA_OPTION_INVALID',
    'PERMISSION_DENIED',
    'CONSTRAINT_NOT_SATISFIED',
    'TRACK_IS_DISABLED',
    'SHARE_AUDIO_NOT_ALLOWED',
    'LOW_STREAM_ENCODING_ERROR',
    'SET_ENCODING_PARAMETER_ERROR',
    'INVALID_UINT_UID_FROM_STRING_UID',
    'CAN_NOT_GET_PROXY_SERVER',
    'CAN_NOT_GET_GATEWAY_SERVER',
    'VOID_GATEWAY_ADDRESS',
    'UID_CONFLICT',
    'INVALID_LOCAL_TRACK',
    'INVALID_TRACK',
    'SENDER_NOT_FOUND',
    'CREATE_OFFER_FAILED',
    'SET_ANSWER_FAILED',
    'ICE_FAILED',
    'PC_CLOSED',
    'SENDER_REPLACE_FAILED',
    'GATEWAY_P2P_LOST',
    'NO_ICE_CANDIDATE',
    'CAN_NOT_PUBLISH_MULTIPLE_VIDEO_TRACKS',
    'EXIST_DISABLED_VIDEO_TRACK',
    'INVALID_REMOTE_USER',
    'REMOTE_USER_IS_NOT_PUBLISHED',
    'CUSTOM_REPORT_SEND_FAILED',
    'CUSTOM_REPORT_FREQUENCY_TOO_HIGH',
    'FETCH_AUDIO_FILE_FAILED',
    'READ_LOCAL_AUDIO_FILE_ERROR',
    'DECODE_AUDIO_FILE_FAILED',
    'WS_ABORT',
    'WS_DISCONNECT',
    'WS_ERR',
    'LIVE_STREAMING_TASK_CONFLICT',
    'LIVE_STREAMING_INTERNAL_SERVER_ERROR',
    'LIVE_STREAMING_PUBLISH_STREAM_NOT_AUTHORIZED',
    'LIVE_STREAMING_TRANSCODING_NOT_SUPPORTED',
    'LIVE_STREAMING_CDN_ERROR',
    'LIVE_STREAMING_INVALID_RAW_STREAM',
    'LIVE_STREAMING_WARN_STREAM_NUM_REACH_LIMIT',
    'LIVE_STREAMING_WARN_FAILED_LOAD_IMAGE',
    'LIVE_STREAMING_WARN_FREQUENT_REQUEST',
    'WEBGL_INTERNAL_ERROR',
    'BEAUTY_PROCESSOR_INTERNAL_ERROR',
    'CROSS_CHANNEL_WAIT_STATUS_ERROR',
    'CROSS_CHANNEL_FAILED_JOIN_DEST',
    'CROSS_CHANNEL_FAILED_PACKET_SENT_TO_DEST',
    'CROSS_CHANNEL_SERVER_ERROR_RESPONSE',
    'METADATA_OUT_OF_RANGE',
    'LOCAL_AEC_ERROR',
  ),
  CROSS_CHANNEL_FAILED_JOIN_SRC: 'CROSS_CHANNEL_FAILED_JOIN_SEC',
} as const;
export type ErrorCode = (typeof ErrorCode)[keyof typeof ErrorCode];

/** Details of a failure; which of them are there depends on who raised it. */
export interface ErrorData {
  /** The access point's refusal may pass: ask again. */
  retry?: boolean;
  csIp?: string;
  /** Ms. */
  responseTime?: number;
  /** What the server answered, a `ServerErrorCode` when the gateway refused. */
  code?: number;
  [detail: string]: unknown;
}

/** The one failure that the WebRTC client throws and rejects with. Callers branch on `code`. */
export class OrvanaRTCError extends Error {
  override readonly name = 'OrvanaRTCException';
  readonly code: ErrorCode;
  readonly data?: ErrorData;

  constructor(code: ErrorCode, message: string | number = '', data?: ErrorData) {
    super(`OrvanaRTCError ${code}: ${message}`);
    this.code = code;
    this.data = data;
  }

  override toString(): string {
    return this.data ? `${this.message} data: ${JSON.stringify(this.data)}` : this.message;
  }

  /** Logs the error and gives it back, so that it can be returned or thrown in the same line. */
  print(): this {
    logger.error(this.toString());
    return this;
  }

  throw(): never {
    throw this.print();
  }
}

export const hasCode = (error: unknown, code: ErrorCode): error is OrvanaRTCError =>
  error instanceof OrvanaRTCError && error.code === code;

/** The text of whatever was thrown. */
export const errorText = (error: unknown): string => String(error);
