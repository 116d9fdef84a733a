import { sameNames } from '../names';

export const ReportEventType = sameNames(
  'SESSION',
  'JOIN_CHOOSE_SERVER',
  'REQ_USER_ACCOUNT',
  // Spelt as the report service spells it; the event's id is JOIN_GATEWAY.
  'JOIN_GATEWAT',
  'JOIN_CHANNEL_TIMEOUT',
  'PUBLISH',
  'SUBSCRIBE',
  'FIRST_VIDEO_RECEIVED',
  'FIRST_AUDIO_RECEIVED',
  'FIRST_VIDEO_DECODE',
  'FIRST_AUDIO_DECODE',
  'ON_ADD_AUDIO_STREAM',
  'ON_ADD_VIDEO_STREAM',
  'ON_REMOVE_STREAM',
  'STREAM_SWITCH',
  'REQUEST_PROXY_APPCENTER',
  'REQUEST_PROXY_WORKER_MANAGER',
  'JOIN_WEB_PROXY_AP',
  'WEBSOCKET_QUIT',
  'PEER_PUBLISH_STATUS',
  'WORKER_EVENT',
  'AP_WORKER_EVENT',
  'USER_ANALYTICS',
  'API_INVOKE',
);
export type ReportEventType = keyof typeof ReportEventType;

export const ReportEventId = sameNames(
  'SESSION_INIT',
  'JOIN_CHOOSE_SERVER',
  'REQ_USER_ACCOUNT',
  'JOIN_GATEWAY',
  'PUBLISH',
  'SUBSCRIBE',
  'FIRST_VIDEO_RECEIVED',
  'FIRST_AUDIO_RECEIVED',
  'FIRST_VIDEO_DECODE',
  'FIRST_AUDIO_DECODE',
  'ON_ADD_AUDIO_STREAM',
  'ON_ADD_VIDEO_STREAM',
  'ON_REMOVE_STREAM',
  'STREAM_SWITCH',
  'REQUEST_PROXY_APPCENTER',
  'REQUEST_PROXY_WORKER_MANAGER',
);
export type ReportEventId = keyof typeof ReportEventId;

/** A field without a value is left out of the report, null is sent. */
export type ReportFields = Record<string, unknown>;

export interface ReportItem {
  type: ReportEventType;
  data: ReportFields;
}
