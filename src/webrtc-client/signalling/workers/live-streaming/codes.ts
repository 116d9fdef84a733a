import { WorkerCode, type WorkerAnswer } from '../../../../wire/rtc-workers';
import { ErrorCode, OrvanaRTCError } from '../../../foundation';
import { shownUrl } from './shown-url';

/** Codes of the worker's reports on what it pushes. */
export const LiveStreamingStatusCode = {
  PUBLISH_STREAM_STATUS_ERROR_PUBLISH_BROKEN: 601,
  PUBLISH_STREAM_STATUS_ERROR_RTMP_CONNECT: 602,
  PUBLISH_STREAM_STATUS_ERROR_RTMP_HANDSHAKE: 603,
  PUBLISH_STREAM_STATUS_ERROR_RTMP_PUBLISH: 604,
  LIVE_STREAM_RESPONSE_FAILED_LOAD_IMAGE: 610,
  LIVE_STREAM_RESPONSE_WORKER_LOST: 620,
  LIVE_STREAM_RESPONSE_WORKER_QUIT: 621,
} as const;

/** Reports that only warn. */
export const WARNINGS = new Map<unknown, ErrorCode>([
  [611, ErrorCode.LIVE_STREAMING_WARN_STREAM_NUM_REACH_LIMIT],
  [612, ErrorCode.LIVE_STREAMING_WARN_FREQUENT_REQUEST],
]);

export const InjectStatus = { started: 0, stopped: 5 } as const;

/** What the application is told for each code of the worker. All but the first end the task. */
export const INJECT_STATUSES = new Map<unknown, number>([
  [200, InjectStatus.started],
  [451, 1],
  [453, 2],
  [470, 10],
  [499, 3],
]);

const REFUSALS = new Map<unknown, ErrorCode>([
  [WorkerCode.malformed, ErrorCode.INVALID_PARAMS],
  [WorkerCode.notAuthorized, ErrorCode.LIVE_STREAMING_PUBLISH_STREAM_NOT_AUTHORIZED],
  [WorkerCode.conflict, ErrorCode.LIVE_STREAMING_TASK_CONFLICT],
  [WorkerCode.noTranscoding, ErrorCode.LIVE_STREAMING_TRANSCODING_NOT_SUPPORTED],
  [WorkerCode.notOffered, ErrorCode.NOT_SUPPORTED],
]);

/** A worker may quote the address, and errors are logged. */
export const shownReason = (reason: unknown): string =>
  typeof reason === 'string' ? reason.replace(/\w+:\/\/\S+/g, shownUrl) : '';

export const refusalOf = ({ code, reason }: WorkerAnswer): OrvanaRTCError =>
  new OrvanaRTCError(
    REFUSALS.get(code) ?? ErrorCode.LIVE_STREAMING_INTERNAL_SERVER_ERROR,
    shownReason(reason),
    { code },
  );
