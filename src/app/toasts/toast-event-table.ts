import type { ToastEvents, ToastType } from '../../stores';
import { DurationFormat, formatDuration } from '../format-duration';

/** Events whose own text says everything: what went wrong, and other news. */
const FAILURES = [
  'toast.failed_to_send_reward',
  'toast.failed_to_authorize_whiteboard',
  'toast.failed_to_deauthorize_whiteboard',
  'toast.failed_to_join_board',
  'toast.media_method_call_failed',
  'toast.failed_to_end_screen_sharing',
  'toast.failed_to_initiate_screen_sharing_to_remote',
  'toast.failed_to_enable_screen_sharing',
  'toast.failed_to_initiate_screen_sharing',
  'toast.create_screen_share_failed',
  'toast.failed_to_enable_screen_sharing_permission_denied',
  'toast.setting_start_failed',
  'toast.setting_ended_failed',
  'toast.start_recording_failed',
  'toast.failed_to_end_recording',
  'error.class_end',
  'error.room_is_full',
  'error.apply_co_video_limit',
  'error.send_co_video_limit',
  'error.cannot_join',
  'co_video.received_message_timeout',
  'toast.device_permission_missing',
  'toast.camera_missing',
  'toast.camera_busy',
  'toast.microphone_missing',
  'toast.microphone_busy',
] as const;

const NEWS = [
  'toast.granted_board_success',
  'toast.revoke_board_success',
  'toast.teacher_accept_whiteboard',
  'toast.teacher_cancel_whiteboard',
  'toast.the_course_ends_successfully',
  'toast.audio_equipment_has_changed',
  'toast.video_equipment_has_changed',
  'toast.chat_disable',
  'toast.chat_enable',
  'private_media_chat.chat_started',
  'private_media_chat.chat_ended',
  'co_video.received_student_cancel',
  'co_video.received_teacher_refused',
  'co_video.received_student_hands_up',
  'co_video.remote_close_camera',
  'co_video.remote_open_camera',
  'co_video.remote_open_microphone',
  'co_video.remote_grant_board',
  'co_video.remote_close_microphone',
  'co_video.remote_revoke_board',
  'co_video.received_teacher_accepted',
  'co_video.hands_up_requsted',
  'co_video.hands_up_cancelled',
  'roster.close_student_co_video',
  'roster.open_student_co_video',
  'toast.add_screen_share',
  'toast.remove_screen_share',
] as const;

type Values = Record<string, string | undefined>;

interface ToastRow<Props> {
  type: ToastType;
  /** For the placeholders of the text. */
  values?: (props: Props) => Values;
}

const withDuration = ({ reason }: { reason: number }): Values => ({
  reason: formatDuration(reason, DurationFormat.Message),
});

const withName = ({ reason }: { reason: string }): Values => ({ reason });

const FILLED: { [K in keyof ToastEvents]?: ToastRow<ToastEvents[K]> } = {
  'error.unknown': {
    type: 'error',
    values: ({ reason: { errCode, message } }) => ({ errCode, message }),
  },
  'toast.time_interval_between_start': { type: 'success', values: withDuration },
  'toast.time_interval_between_end': { type: 'success', values: withDuration },
  'toast.time_interval_between_close': { type: 'success', values: withDuration },
  'toast.class_is_end': { type: 'error', values: withDuration },
  'toast.student_camera_missing': { type: 'error', values: withName },
  'toast.student_microphone_missing': { type: 'error', values: withName },
  'co_video.student_left_stage': { type: 'success', values: withName },
};

/** What each event of the stores shows: the text whose key is its name. Others show nothing. */
export const toastEventTable = new Map<string, ToastRow<never>>([
  ...FAILURES.map((name) => [name, { type: 'error' }] as const),
  ...NEWS.map((name) => [name, { type: 'success' }] as const),
  ...Object.entries(FILLED),
]);
